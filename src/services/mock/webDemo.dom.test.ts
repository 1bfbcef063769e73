/*
 * Runs the in-memory demo through its public `api` and `account` objects. Overlays and the
 * scenario reach the demo through `localStorage`, so a test can change its behaviour between two
 * calls or even during one. Each test builds its own demo and expects the seeded meetings,
 * projects and speakers untouched, which is why ids such as `m1` or `g5` can be written out here.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { createWebDemo } from './webDemo.ts'

type Demo = ReturnType<typeof createWebDemo>

const CREDENTIALS = {
  email: 'anna@example.com',
  password: 'long enough',
  tosConsent: true,
} as const
/**
 * 150 seconds are 2.5 minutes, which the finished draft must report as 3.
 */
const RECORDING = { jobId: 'j1', wavPath: 'a.wav', project: 'Продукт', elapsedSec: 150, notes: [] }

const setOverlays = (names: string) => localStorage.setItem('kelo.mockOverlay', names)

// Storage outlives a demo, so an overlay left behind would make calls in the next test fail.
afterEach(() => {
  localStorage.clear()
  vi.useRealTimers()
})

describe('the account', () => {
  // Some rows set two overlays to fix which one wins: a taken address beats being offline, and too
  // many attempts beats a wrong code. The row with ` junk, offline ,,` requires that names are
  // trimmed and that unknown or empty ones are ignored.
  test.each<[string, (demo: Demo) => Promise<unknown>, string]>([
    ['loginInvalid', ({ api }) => api.login(CREDENTIALS), 'HTTP 401 [invalid_credentials]'],
    ['registerOffline,registerTaken', ({ api }) => api.register(CREDENTIALS), '409 [email_taken]'],
    ['registerOffline', ({ api }) => api.register(CREDENTIALS), 'Failed to fetch'],
    ['resend429', ({ api }) => api.resendVerificationEmail('a@example.com'), 'HTTP 429'],
    [' junk, offline ,,', ({ api }) => api.refreshMe(), 'Failed to fetch'],
    ['wrongCode,tooMany', ({ account }) => account.verifyEmailCode('123456'), 'HTTP 429'],
  ])('the overlays "%s" refuse a call', async (overlays, call, message) => {
    const demo = createWebDemo()
    // Without overlays the same call has to succeed, otherwise a call that fails for another
    // reason could pass the test.
    await call(demo)
    setOverlays(overlays)
    await expect(call(demo)).rejects.toThrow(message)
  })

  test('a slow call takes two seconds, and sees an overlay that was set meanwhile', async () => {
    // Must come before the call, so that its delay runs on the fake clock.
    vi.useFakeTimers()
    setOverlays('slow')
    const refused = vi.fn()
    createWebDemo().api.login(CREDENTIALS).catch(refused)
    // Replaces `slow` while the login is already waiting. The refusal shows that the other
    // overlays are looked up after the delay, not when the call starts.
    setOverlays('loginInvalid')
    // The async variant also lets pending promises settle: nothing may have happened at 1999 ms,
    // and one more millisecond completes the 2000.
    await vi.advanceTimersByTimeAsync(1999)
    expect(refused).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(refused).toHaveBeenCalled()
  })

  test.each(['logout', 'deleteAccount'] as const)(
    'has no session from %s until the next sign-in',
    async (leave) => {
      const { api, account } = createWebDemo()
      await api[leave]()
      expect([await api.getAuth(), await account.hasSession()]).toEqual([null, false])
      await api.login(CREDENTIALS)
      expect(await account.hasSession()).toBe(true)
    },
  )

  test('offline it keeps its session, and a guest has none', async () => {
    const { api, account } = createWebDemo()
    setOverlays('offline')
    // Offline, `getAuth` has no account to show, yet a session still exists; the two answers must
    // not be confused.
    expect([await api.getAuth(), await account.hasSession()]).toEqual([null, true])
    localStorage.setItem('kelo.mockScenario', 'guest')
    expect(await account.hasSession()).toBe(false)
  })
})

describe('the library', () => {
  test('keeps edits, and shares no record with a caller or another demo', async () => {
    const { api } = createWebDemo()
    // The two tags differ only in case and outer spaces, so one remains, in its first spelling and
    // trimmed.
    await api.setMeetingTags({ meetingId: 'm1', tags: [' План ', 'план'] })
    await api.mergeSpeakers({ meetingId: 'm1', fromId: 's3', intoId: 's2' })
    const answer = await api.editSegment({ meetingId: 'm1', segmentId: 'g5', text: 'Иначе' })
    // Changes the caller's copy only. If the store handed out its own record, `lost` would turn up
    // in the listing below.
    answer.tags.push('lost')

    const listed = (await api.listMeetings()).find(({ id }) => id === 'm1')
    expect(listed?.tags).toEqual(['План'])
    const { segments } = await api.getTranscript('m1')
    // One turn shows both changes: the text from the edit and the speaker that the merge left it
    // with.
    expect(segments[4]).toEqual({ id: 'g5', speakerId: 's2', tc: '01:38', text: 'Иначе' })
    // A second demo still has all three speakers, so the merge did not reach the seed data.
    expect((await createWebDemo().api.getTranscript('m1')).speakers).toHaveLength(3)
  })

  test('refuses to merge a speaker who says nothing, or to edit a missing meeting', async () => {
    const { api } = createWebDemo()
    // A speaker just created has no turns yet, which is what makes the merge invalid.
    const { speakerId } = await api.createSpeaker({ meetingId: 'm1' })
    await expect(
      api.mergeSpeakers({ meetingId: 'm1', fromId: speakerId, intoId: 's1' }),
    ).rejects.toThrow('invalid speakers')
    await expect(api.renameMeeting({ meetingId: 'm9', title: 'x' })).rejects.toThrow('not found')
  })

  test('renames only projects of its own making', async () => {
    const { api } = createWebDemo()
    const seeded = await api.listProjects()
    await api.createProject('Alpha')
    // Renaming a seeded project does not fail; it just leaves the name as it was, as the final
    // list shows.
    await api.renameProject('Продукт', 'Другое')
    expect(await api.renameProject('Alpha', 'Beta')).toEqual(['Beta', ...seeded])
  })

  // Queries match regardless of case and outer spaces, and only within the given project. An empty
  // query finds nothing by itself, but with tags it lists the tagged meetings, each with score 1.
  test.each([
    [{ query: ' БЮДЖЕТ ', project: 'Продукт' }, [['m1', 3]]],
    [{ query: 'бюджет', project: 'Команда' }, []],
    [{ query: 'стенд', project: 'Команда' }, [['m4', 2]]],
    [{ query: '', project: 'Команда' }, []],
    [
      { query: '', project: 'Команда', tags: ['Стендап', '1:1'] },
      [
        ['m2', 1],
        ['m4', 1],
      ],
    ],
  ])('searches for %j', async (request, expected) => {
    const hits = await createWebDemo().api.searchMeetings(request)
    expect(hits.map((hit) => [hit.meetingId, hit.score])).toEqual(expected)
  })
})

// Nine participants are cut down to five speakers, and null, the automatic count, gives two.
test.each([
  [9, 5],
  [1, 1],
  [null, 2],
])('a recording of %s people heads the list with %i speakers', async (participantCount, count) => {
  const { api } = createWebDemo()
  const draft = await api.transcribe({ ...RECORDING, participantCount })
  // Listed meetings come without their transcript, so the segments are taken off before comparing.
  const { segments, ...listed } = draft
  expect((await api.listMeetings())[0]).toEqual(listed)
  expect(draft).toMatchObject({ id: 'm101', durationMin: 3, speakers: { length: count } })
  // Even with five speakers the last turn belongs to `s2`; only a recording of one person ends
  // with `s1`.
  expect(segments.at(-1)?.speakerId).toBe(count === 1 ? 's1' : 's2')
})

// The first question mentions both tasks and the budget, and the budget answer has to win. The
// last one matches no topic and gets the general answer.
test.each([
  ['Какие ЗАДАЧИ по бюджету?', 'Бюджет на третий'],
  ['Какие ЗАДАЧИ?', 'три задачи'],
  ['Draft a follow-up', 'Коллеги'],
  ['Что было?', 'На последнем синке'],
])('the agent answers "%s" and cites turns that exist', async (query, expected) => {
  const { api } = createWebDemo()
  const meetings = await api.listMeetings()
  const transcripts = await Promise.all(meetings.map(({ id }) => api.getTranscript(id)))
  // `Promise.all` keeps the order of the meetings, so `at` pairs each one with its own transcript.
  const turns = meetings.flatMap(({ id: meetingId, title }, at) =>
    transcripts[at]?.segments.map(({ tc }) => ({ meetingId, title, tc })),
  )
  const [onDelta, onCitation] = [vi.fn(), vi.fn()]
  const request = { mode: 'query', query, requestId: 'r1' } as const
  expect(await api.askAgentStream(request, onDelta, onCitation)).toBe('r1')
  expect(onDelta).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(expected))
  // Every citation has to match a real turn in meeting, title and time code; turns that nobody
  // cites are fine.
  expect(turns).toEqual(expect.arrayContaining(onCitation.mock.lastCall?.[0]))
})
