/*
 * Follows `generateSummary` from the request body to the stored meeting: what is sent, which
 * replies are accepted, and when names from the reply are given to speakers. The backend takes
 * queued agent replies or raw answers, the latter for bodies that the service would not normally
 * produce. Several tests hold a request and change the meeting before releasing it, because a late
 * reply must not overwrite newer work.
 */
import type { Meeting } from '@kelo/shared-types'
import { SUMMARY_MAX } from '@kelo/validation'
import { expect, test, vi } from 'vitest'
import { aMeeting, aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import { cloudFacade } from '../../../../test/support/facade/testFacade.ts'

/**
 * One speaker has the default name, one was named by the user, and the third is not among the two
 * that the log counts. The notes are listed with the untimed one first, so that reordering shows.
 */
const MEETING = aMeeting({
  durationMin: 5,
  summaryMd: 'Прежние итоги',
  speakers: [
    aSpeaker(),
    aSpeaker({ id: 's2', name: 'Шеф' }),
    aSpeaker({ id: 'hidden', name: 'Ольга Петрова' }),
  ],
  segments: [
    aSegment({ text: 'Всем привет, я Ольга.' }),
    aSegment({ id: 'g2', speakerId: 's2', text: 'Меня зовут Борис.' }),
  ],
  notes: [
    { id: 'n1', text: 'без времени', type: 'question' },
    { id: 'n2', text: 'в начале', atSec: 10 },
  ],
})
const REQUEST = { meetingId: MEETING.id, templateId: 'standard' }
/**
 * The second mentioned name is 86 characters long, far more than a real name.
 */
const WITH_NAMES = {
  answer: 'Итоги',
  mentionedNames: ['Борис', `Ольга ${'я'.repeat(80)}`],
  speakerNames: { x: 'Ольга Петрова' },
}

/**
 * Leaves out the third speaker, whose name is the same as the one being suggested.
 */
const namesOf = ({ speakers }: Meeting) => speakers.slice(0, 2).map(({ name }) => name)

async function signedIn() {
  const app = await cloudFacade({ meetings: [MEETING] })
  await app.api.login(app.anna)
  // A function, so that each call reads the latest request and not the one present at sign-in.
  return { ...app, lastBody: () => app.backend.requests('POST /agent').at(-1)?.body }
}

test('a summary is stored, and names only a speaker whom the user has not named', async () => {
  const logged = vi.spyOn(console, 'info')
  const { api, backend } = await signedIn()
  backend.agent.reply(WITH_NAMES)

  const meeting = await api.generateSummary(REQUEST)

  expect(meeting).toMatchObject({ summaryMd: 'Итоги', summaryGenerated: true })
  // Only the default name gives way; the one set by the user stays, whatever the reply suggests.
  expect(namesOf(meeting)).toEqual(['Ольга Петрова', 'Шеф'])
  // The character class excludes Cyrillic, so the test fails if a speaker's name gets into that
  // part of the log line.
  expect(logged.mock.calls.join()).toMatch(/2 speakers \(1 default\), [^а-я]* applying 1$/i)
})

test('the request carries the length, and the notes only when asked', async () => {
  const { api, lastBody, aNote } = await signedIn()

  await api.generateSummary(REQUEST)
  // Five minutes give 300 seconds. An exact comparison also proves that no `notes` field is sent
  // unless asked for.
  expect(lastBody()).toEqual({
    ...REQUEST,
    mode: 'summary',
    transcript: expect.stringContaining('Меня зовут Борис.'),
    requestId: expect.any(String),
    transcriptionSeconds: 300,
  })

  await api.generateSummary({ ...REQUEST, includeNotes: true })
  // The timed note comes first although it is stored second, and the ids are left out.
  expect(lastBody()).toHaveProperty('notes', [
    { atSec: 10, text: 'в начале' },
    { type: 'question', text: 'без времени' },
  ])

  const note = await api.addNote(aNote('long.md', 'слово '.repeat(1500)))
  await api.generateSummary({ ...REQUEST, meetingId: note.id, includeNotes: true })
  // A text has no recorded length, so one is estimated: 1500 words come to about 600 seconds. A
  // precision of -2 allows a difference of less than 50.
  expect(lastBody()).toHaveProperty('transcriptionSeconds', expect.closeTo(600, -2))
  expect(lastBody()).not.toHaveProperty('notes')
})

test('a text over the limit of the service is refused and not sent', async () => {
  const { api, backend, aNote } = await signedIn()
  // Six characters repeated 50,001 times make 300,006.
  const note = await api.addNote(aNote('book.txt', 'слово\n'.repeat(50_001)))

  const summarised = api.generateSummary({ ...REQUEST, meetingId: note.id })
  await expect(summarised).rejects.toThrow(/\[transcript_too_long\]$/)
  expect(backend.requests('POST /agent')).toEqual([])
})

test('no failure touches the earlier summary', async () => {
  const { api, backend, aStop } = await signedIn()
  const summarise = () => api.generateSummary({ ...REQUEST, requestId: 'r1' })

  // Consumed in order by the next two calls: an answer of nothing but whitespace, then a search
  // round, which a summary cannot use.
  backend.agent.reply({ answer: ' \n' }, { search: ['бюджет'] })
  await expect(summarise()).rejects.toThrow('Kelo: empty summary reply')
  await expect(summarise()).rejects.toThrow('unexpected agent reply kind for summary: toolCalls')
  // An answer with no text at all has to fail in the same way as a blank one.
  backend.once('POST /agent').answer(200, { kind: 'answer', citation: [] })
  await expect(summarise()).rejects.toThrow('Kelo: empty summary reply')
  // A missing body and a text one character over the maximum are both rejected while the reply is
  // being checked.
  for (const body of [undefined, { kind: 'answer', a: 'я'.repeat(SUMMARY_MAX + 1) }]) {
    backend.once('POST /agent').answer(200, body)
    await expect(summarise()).rejects.toThrow('unknown shape')
  }

  const held = backend.once('POST /agent').hold()
  const stopped = summarise()
  await held.arrived
  // The cancel call for streams stops a summary as well, since it was started under the same
  // `requestId`.
  await api.cancelAgentStream('r1')
  await expect(stopped).rejects.toThrow('aborted')
  expect(await api.listMeetings()).toMatchObject([{ summaryMd: 'Прежние итоги' }])

  const { id: meetingId } = await api.saveRecordingAudioOnly(aStop())
  await expect(api.generateSummary({ ...REQUEST, meetingId })).rejects.toThrow(
    'not transcribed yet',
  )
  // Two queued replies, one answer without text, two of unknown shape and the stopped one make
  // six. The untranscribed recording was refused before sending.
  expect(backend.requests('POST /agent')).toHaveLength(6)
})

test('the late answer to an earlier request does not replace a newer summary', async () => {
  const { kelo, api, backend } = await signedIn()
  const held = backend.once('POST /agent').hold()
  // The expectation is attached right away, so the rejection is handled even though it comes while
  // later steps are running.
  const earlier = expect(api.generateSummary(REQUEST)).rejects.toThrow('aborted')
  await held.arrived
  // A second request for the same meeting aborts the first. The edit after it must then survive
  // the release of the held answer.
  await api.generateSummary(REQUEST)
  await api.saveSummary({ meetingId: MEETING.id, summaryMd: 'Исправлено' })
  held.release()

  await earlier
  expect(kelo.shareMeetings.get(MEETING.id)?.summaryMd).toBe('Исправлено')
})

test('names are skipped when the speakers change meanwhile, or cannot be read', async () => {
  const { api, backend } = await signedIn()
  backend.agent.reply(WITH_NAMES)
  const held = backend.once('POST /agent').hold()

  const summarised = api.generateSummary(REQUEST)
  await held.arrived
  // Renaming one speaker during the request drops the suggestions for all of them, so the first
  // keeps its default name.
  await api.renameSpeaker({ meetingId: MEETING.id, speakerId: 's2', name: 'Директор' })
  held.release()
  expect(namesOf(await summarised)).toEqual(['Спикер 1', 'Директор'])

  // A name that is not a string costs the names alone; the summary is still stored.
  backend.once('POST /agent').answer(200, { kind: 'answer', a: 'Новые', mentionedNames: [7] })
  expect(await api.generateSummary(REQUEST)).toMatchObject({ summaryMd: 'Новые' })
})

test('a change of templates succeeds by itself, whatever becomes of the list', async () => {
  const { api, backend, anna } = await signedIn()
  // The list stays unreadable throughout, so no change below can depend on fetching it again.
  backend.always('GET /templates').answer(503)

  const { id } = await api.createTemplate({ name: 'Мой', structure: '## Итоги' })
  // Without the list, the result holds just the changed field, while the backend keeps the
  // structure that was not sent.
  expect(await api.updateTemplate(id, { name: 'Наш' })).toEqual({ name: 'Наш' })
  expect(anna.templates).toMatchObject([{ id, name: 'Наш', structure: '## Итоги' }])
  await api.deleteTemplate(id)
  expect(anna.templates).toEqual([])
})
