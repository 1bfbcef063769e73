/*
 * Checks the request schemas through the package's index, as its users import them. One table sets
 * an accepted value beside a refused one, and another looks for the message of the broken rule.
 * The remaining tests look at what parsing gives back: trimmed and composed texts, defaults, and
 * no unknown fields. The last one feeds arbitrary notes and start times to a Stop request, which
 * has to survive them.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import * as validation from '../index.ts'

/**
 * Collects the exports in one object, so that a table row can pick its schema by name.
 */
const schemas = { ...validation }
const meetingId = 'm1'
const jobId = 'ABCDEF01-0000-0000-0000-000000000000'
/**
 * The fields that importing media and adding a note both require; each test adds its own to them.
 */
const file = { path: '/a.md', title: 'T', project: 'P' }
/**
 * The null start is deliberate: the table accepts it, but refuses the same request with the field
 * left out.
 */
const schedule = { meetingId, startedAtMs: null, durationMin: 5 }
const caldav = { transport: 'caldav', serverUrl: 'a', username: 'u', password: 'p' }

/**
 * The letter is one UTF-16 unit, so the total is count times length: two segments of 2,500,000
 * make 5,000,000, which is accepted, and one unit more in each is refused. Ids start at g0 in
 * every call, so joining two results gives duplicates.
 */
function transcript(count: number, length: number) {
  const text = 'я'.repeat(length)
  const segments = Array.from({ length: count }, (_, i) => ({
    id: `g${i}`,
    speakerId: 's1',
    tc: '00:00',
    text,
  }))
  return { meetingId, segments }
}

// Each row is a value at the edge of a rule, and its neighbour just past it.
test.each([
  [
    'renameMeetingSchema',
    { meetingId, title: '😀'.repeat(100) },
    { meetingId, title: '😀'.repeat(101) },
  ],
  ['saveTranscriptSchema', transcript(3000, 10), transcript(0, 0)],
  ['saveTranscriptSchema', transcript(2, 2_500_000), transcript(2, 2_500_001)],
  [
    'setMeetingTagsSchema',
    { meetingId, tags: [` ${'a'.repeat(40)} `] },
    { meetingId, tags: [' '] },
  ],
  ['jobIdSchema', jobId, jobId.slice(1)],
  ['isoCalendarDate', '2028-02-29', '2100-02-29'],
  ['isoCalendarDate', '2026-04-30', '2026-04-31'],
  ['verifyEmailCodeSchema', { code: '012345' }, { code: '012345\n' }],
  ['calendarUpdateNoteScheduleRequestSchema', schedule, { ...schedule, durationMin: 4 }],
  ['calendarUpdateNoteScheduleRequestSchema', schedule, { meetingId, durationMin: 5 }],
  ['calendarConnectRequestSchema', caldav, { ...caldav, url: 'a' }],
  [
    'calendarLinkMeetingRequestSchema',
    { meetingId, connectionId: 'c', eventId: 'e' },
    { meetingId, connectionId: 'c', eventId: 'e', title: 'T' },
  ],
  ['adminLoginSchema', ' Root@Example ', 'ro ot'],
  ['adminPasswordSchema', 'я'.repeat(36), 'я'.repeat(37)],
  ['adminAccountLookupSchema', { id: jobId }, { id: jobId, email: 'a@example.com' }],
] as const)('%s draws its line in the right place (%#)', (name, accepted, refused) => {
  // Comparing the error itself, not just the success flag, makes a failed run show which rule
  // objected.
  expect(schemas[name].safeParse(accepted).error).toBeUndefined()
  expect(schemas[name].safeParse(refused).success).toBe(false)
})

// A key whose value is undefined does not count as a change, so the template patch is refused like
// an empty one.
test.each([
  ['mergeSpeakersSchema', { meetingId, fromId: 's1', intoId: 's1' }, 'a speaker into itself'],
  [
    'saveTranscriptSchema',
    { meetingId, segments: [transcript(1, 1), transcript(1, 2)].flatMap((t) => t.segments) },
    'duplicate segment id',
  ],
  ['addNoteSchema', { ...file, path: '-i' }, "path must not start with '-'"],
  ['addNoteSchema', { ...file, startedAtMs: 1 }, 'must be given together'],
  ['templateUpdateSchema', { name: undefined }, 'validation.templateAtLeastOneField'],
] as const)('%s names the rule that is broken (%#)', (name, request, message) => {
  expect(schemas[name].safeParse(request).error?.message).toContain(message)
})

test('a request comes out trimmed, with its defaults and without unknown fields', () => {
  const request = { ...file, jobId, startedAtMs: 1 }
  // The result has no wavPath, because a plain object schema drops fields that it does not know.
  expect(schemas.importMediaSchema.parse({ ...request, title: ' T ', wavPath: '/etc' })).toEqual({
    ...request,
    transcribe: true,
  })
})

test('names and texts come out with composed letters, and a path as it is', () => {
  // The same word in two forms: composed it has four units, decomposed five, since its first
  // letter splits into a base and a mark.
  const [whole, apart] = ['Йога', 'Йога'.normalize('NFD')]
  const names = { path: apart, title: apart, project: apart }
  // The path must keep its form, as a file system may tell the two spellings apart.
  expect(schemas.addNoteSchema.parse(names)).toEqual({ path: apart, title: whole, project: whole })
  // One object serves several schemas, each of which takes its own fields and drops the others.
  const changes = { title: apart, tags: [apart], notes: [{ id: 'n', text: apart }] }
  const segment = { id: 'g1', speakerId: 's1', tc: '00:00', text: apart }
  const speech = { meetingId, segmentId: 'g1', speakerId: 's1', name: apart, text: apart }
  expect([
    schemas.renameMeetingSchema.parse({ meetingId, ...changes }).title,
    schemas.setMeetingTagsSchema.parse({ meetingId, ...changes }).tags[0],
    schemas.saveNotesSchema.parse({ meetingId, ...changes }).notes[0]?.text,
    schemas.stopDetailsSchema.parse(changes).title,
    schemas.stopDetailsSchema.parse(changes).notes[0]?.text,
    schemas.renameSpeakerSchema.parse(speech).name,
    schemas.editSegmentSchema.parse(speech).text,
    schemas.saveTranscriptSchema.parse({ meetingId, segments: [segment] }).segments[0]?.text,
    schemas.saveSummaryReqSchema.parse({ meetingId, summaryMd: apart }).summaryMd,
  ]).toEqual(Array(9).fill(whole))
})

test('no notes and no start time can make a Stop request fail', () => {
  const stop = { jobId, wavPath: '/a.wav', project: 'P', elapsedSec: 0 }
  fc.assert(
    fc.property(fc.anything(), fc.anything(), (notes, startedAtMs) => {
      // The parse itself is half of the test: it throws if either arbitrary value makes the
      // request fail.
      const request = schemas.transcribeSchema.parse({ ...stop, notes, startedAtMs })
      // Only finite numbers come through; NaN, the infinities and other types are caught and
      // become undefined.
      expect(request.startedAtMs).toBe(Number.isFinite(startedAtMs) ? startedAtMs : undefined)
    }),
  )
})
