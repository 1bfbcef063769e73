/*
 * Runs the analytics client on fake time with a scripted `send`, and reads the recorded requests
 * to see which events went out, when, and with which token. The clock of the client is the faked
 * `Date`, so timestamps, session idleness and timers move together. Held requests let a test act
 * while a send is still on its way.
 */
import { analyticsClientEventSchema, analyticsEnvelopeSchema } from '@kelo/validation'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { MINUTE_MS } from '../../shared/time.ts'
import { AnalyticsClient, type AnalyticsDeps, type AnalyticsSendResult } from './analyticsClient.ts'

/**
 * The async variant also lets promise callbacks run, so `advance(0)` is enough for a settled
 * request to be handled.
 */
const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(settings: Partial<AnalyticsDeps['settings']> = {}) {
  const send = vi.fn<AnalyticsDeps['send']>(async () => 'ok')
  const getToken = vi.fn<AnalyticsDeps['getToken']>(() => null)
  const getContext = vi.fn<AnalyticsDeps['getContext']>(() => ({
    appVersion: '1.2.0',
    os: 'win32',
    osVersion: '10.0.19045',
    arch: 'x64',
  }))
  const setInstallId = vi.fn()
  const client = new AnalyticsClient({
    send,
    getToken,
    getContext,
    settings: { isEnabled: () => true, getInstallId: () => undefined, setInstallId, ...settings },
  })

  return {
    client,
    send,
    getContext,
    setInstallId,
    sizes: () => send.mock.calls.map(([{ events }]) => events.length),
    // Parsing checks each recorded event against the catalog as well.
    sent: () =>
      send.mock.calls.flatMap(([{ events }]) => analyticsClientEventSchema.array().parse(events)),

    track(count = 1) {
      for (let done = 0; done < count; done += 1)
        client.track('meeting_imported', { kind: 'audio' })
    },

    // The order matters: `beforeAuthChange` reads the old token for the events that still wait, so
    // the token may change only afterwards.
    changeSignIn(token: string | null) {
      client.beforeAuthChange()
      getToken.mockReturnValue(token)
    },

    /** Keeps the next request on the wire, and gives the function that answers it. */
    holdNext() {
      const answer = Promise.withResolvers<AnalyticsSendResult>()
      send.mockReturnValueOnce(answer.promise)
      return answer.resolve
    },
  }
}

test('sends ten seconds after the first event, or at once at twenty events', async () => {
  const { track, send, sizes } = setUp()
  track(2)
  await advance(9999)
  // The third event must not restart the timer that the first one started.
  track()
  expect(sizes()).toEqual([])
  await advance(1)
  expect(sizes()).toEqual([3])
  analyticsEnvelopeSchema.parse(send.mock.calls[0]?.[0])

  track(20)
  // Needs no waiting: at twenty events `track` reaches `send` synchronously.
  expect(sizes()).toEqual([3, 20])
})

test('keeps the newest thousand events behind a slow request, and sends them by fifties', async () => {
  const { track, holdNext, sizes, sent } = setUp()
  const answer = holdNext()
  // Twenty go out and are held, and 80 wait. The next 1000 push those 80 out of the full queue,
  // which leaves 1000 events, or 20 batches of 50.
  track(100)
  await advance(1)
  track(1000)
  answer('ok')
  await advance(0)

  expect(sizes()).toEqual([20, ...Array(20).fill(50)])
  // The first event after the held batch bears the current time. The 80 dropped ones were a
  // millisecond older.
  expect(sent()[20]?.clientTs).toBe(new Date().toISOString())
})

test('backs off up to five minutes, however many events wait, and recovers', async () => {
  const { track, send, holdNext, sizes, sent } = setUp()
  send.mockRejectedValue(new Error('offline'))
  track(20)
  await advance(0)
  track(20)
  // The delay doubles from 10 seconds; the sixth would be 320 and is capped at 300. Forty events
  // are above the threshold of twenty, yet must not hurry a send during the backoff.
  for (const seconds of [10, 20, 40, 80, 160, 300, 300]) {
    send.mockClear()
    await advance(seconds * 1000 - 1)
    expect(sizes()).toEqual([])
    await advance(1)
    expect(sizes()).toEqual([40])
  }

  const waiting = sent()
  send.mockClear().mockResolvedValue('ok')
  const answer = holdNext()
  await advance(5 * MINUTE_MS)
  expect(sent()).toEqual(waiting)
  track()
  answer('ok')
  // Success resets the backoff, so the new event waits the usual ten seconds and not five minutes.
  await advance(10_000)
  expect(sizes()).toEqual([40, 1])
})

test('never sends an event that is more than an hour old', async () => {
  const { client, track, sizes } = setUp()
  track(2)
  vi.setSystemTime(Date.now() + 1)
  track()
  // Moves the date without firing timers. The first two events are now an hour and a millisecond
  // old and expire; the third is exactly an hour old and still goes.
  vi.setSystemTime(Date.now() + 60 * MINUTE_MS)
  await client.flush()
  expect(sizes()).toEqual([1])
})

test('drops events outside the catalog without logging them, and a batch without context', async () => {
  const { client, track, send, getContext, setInstallId } = setUp()
  const warn = vi.spyOn(console, 'warn')
  // An unknown name, a known name with a bad value, and a known name with a parameter of another
  // kind. The exact warning proves that none of their content is logged.
  client.track('Quarterly plan')
  client.track('meeting_imported', { kind: 'Quarterly plan' })
  client.track('calendar_connected_ics', { eventTitle: 'Quarterly plan' })
  expect(warn.mock.calls).toEqual(
    Array(3).fill(['Kelo: analytics event rejected by the catalog, dropped']),
  )
  expect(client.hasPending()).toBe(false)
  // An id is created only once an event has been accepted.
  expect(setInstallId).not.toHaveBeenCalled()

  getContext.mockReturnValue(null)
  track()
  await client.flush()
  expect(send).not.toHaveBeenCalled()
  expect(client.hasPending()).toBe(false)
})

test('creates the install id once, also when it cannot be saved, and reuses a saved one', () => {
  const first = setUp()
  first.setInstallId.mockImplementation(() => {
    throw new Error('disk full')
  })
  first.track(20)
  const installId = first.send.mock.calls[0]?.[0].installId
  // One attempt for twenty events: after the failure the id is kept in memory and not saved again.
  expect(first.setInstallId.mock.calls).toEqual([[installId]])

  const later = setUp({ getInstallId: () => installId })
  later.track(20)
  expect(later.send.mock.calls[0]?.[0].installId).toBe(installId)
  expect(later.setInstallId).not.toHaveBeenCalled()
})

test('starts a new session after half an hour of silence and at every sign-in', async () => {
  const { client, track, changeSignIn, sent } = setUp()
  // Events fall at minutes 0, 29, 58 and 88. Only the last gap reaches 30, so the fourth event
  // opens a session. The fifth comes a minute later, and its new session is due to the sign-in
  // alone.
  for (const minutes of [29, 29, 30, 1]) {
    track()
    await advance(minutes * MINUTE_MS)
  }
  changeSignIn('anna')
  track()
  await client.flush()

  const sessions = sent().map(({ sessionId }) => sessionId)
  // Replaces each id by the position where it first occurs, so a number equal to its own index
  // marks a new session.
  expect(sessions.map((id) => sessions.indexOf(id))).toEqual([0, 0, 0, 3, 4])
})

test('sends events with the token that they were tracked under, and retries them with none', async () => {
  const { track, changeSignIn, holdNext, send } = setUp()
  changeSignIn('anna')
  const answers = [holdNext(), holdNext()]
  // Twenty leave at once and two wait; the change of sign-in then sends those two with the old
  // token.
  track(22)
  changeSignIn('boris')
  track()
  // Both batches return without a token and merge into one of 22. The event of the new sign-in may
  // not join them, so it follows in a request of its own.
  for (const answer of answers) answer('retry')
  await advance(MINUTE_MS)

  expect(send.mock.calls.map(([{ events }, token]) => [events.length, token])).toEqual([
    [20, 'anna'],
    [2, 'anna'],
    [22, null],
    [1, 'boris'],
  ])
})

describe('the switch', () => {
  test('stops everything while it is off', async () => {
    const { client, track, changeSignIn, send, setInstallId } = setUp({ isEnabled: () => false })
    track(20)
    expect(setInstallId).not.toHaveBeenCalled()

    client.setEnabled(true)
    track()
    client.setEnabled(false)
    changeSignIn('anna')
    await client.shutdown(1500)
    await advance(MINUTE_MS)
    expect(send).not.toHaveBeenCalled()
  })

  test('forgets what was on the wire, but not what is tracked once it is on again', async () => {
    const { client, track, changeSignIn, holdNext, sizes } = setUp()
    const answers = [holdNext(), holdNext()]
    track(22)
    changeSignIn('anna')
    client.setEnabled(false)
    // Being on again is not enough to revive the old requests: each remembers the switch-off that
    // happened while it was under way.
    client.setEnabled(true)
    track()
    // The ten-second timer fires in vain here, because the first request is still out. When that
    // ends, it must plan a new send, or the event would be stuck.
    await advance(12_000)
    for (const answer of answers) answer('retry')
    await advance(MINUTE_MS)

    expect(sizes()).toEqual([20, 2, 1])
  })
})

test('starts every request at once when it shuts down, and waits only so long', async () => {
  const { client, track, changeSignIn, holdNext, send } = setUp()
  send.mockResolvedValueOnce('retry')
  track(2)
  changeSignIn('anna')
  // Lets the refused batch return to the queue, now without a token.
  await advance(0)
  track()
  send.mockClear()
  holdNext()

  const finished = vi.fn()
  void client.shutdown(1500).then(finished)
  // Checked before any waiting: both requests have started although the first is never answered.
  expect(send.mock.calls.map(([{ events }, token]) => [events.length, token])).toEqual([
    [2, null],
    [1, 'anna'],
  ])
  await advance(1499)
  expect(finished).not.toHaveBeenCalled()
  await advance(1)
  expect(finished).toHaveBeenCalled()
})
