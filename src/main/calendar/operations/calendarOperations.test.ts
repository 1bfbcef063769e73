/*
 * Tests the calendar operations from the outside, with a real database and secrets store, while
 * the adapter's probe and fetch are mocks. `setUp` returns a mutable server and clock, which a
 * test changes between calls to play out new events or passing time. Most tests go through
 * `connected` first, which waits for the events and then clears the push and fetch mocks, so that
 * later counts start at zero. Results are read both from the answers and straight from the event
 * table and the secrets store.
 */
import fs from 'node:fs'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { CalendarConnectRequest } from '@kelo/validation'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { openTestStore } from '../../../../test/support/archive/testStores.ts'
import { testProfile } from '../../../../test/support/backend/testCloud.ts'
import { aMeeting } from '../../../../test/support/builders.ts'
import { anEvent, icsText } from '../../../../test/support/calendar/events.ts'
import { MINUTE_MS } from '../../../shared/time.ts'
import type { CalendarAdapter } from '../adapters/contract.ts'
import { CalendarSyncError } from '../adapters/syncError.ts'
import { createConnectionStore } from '../connections/connectionStore.ts'
import { groupAndExpand } from '../ical/expand.ts'
import { parseICalendarText } from '../ical/parse.ts'
import { createCalendarIpcDeps } from './calendarOperations.ts'

/**
 * A Tuesday. The sync windows in these tests are reckoned from this instant unless a test moves
 * the clock.
 */
const NOW = Date.parse('2026-03-10T10:00:00Z')
/**
 * Wide enough to hold all events of these tests, so a listing shows whatever is cached.
 */
const ALWAYS = { windowStartUtc: '2000-01-01T00:00:00Z', windowEndUtc: '2100-01-01T00:00:00Z' }

/**
 * Another token makes another address, and so a separate connection. The capitals and the port are
 * there to show that neither ends up in the calendar's name.
 */
const feed = (token: number | string = 'secret') =>
  ({ transport: 'ics', url: `https://Feeds.example.com:8443/${token}` }) as const
/**
 * Only the password varies, so two of these are the same calendar with a different secret, and
 * connecting the second repairs the first.
 */
const account = (password = 'secret') =>
  ({ transport: 'caldav', serverUrl: 'https://dav.example.com', username: 'me', password }) as const
/**
 * The uid doubles as the title, so a test can tell events apart by either. It runs from 10:00 to
 * 10:45 UTC.
 */
const meetingNow = (uid: string) => anEvent({ uid, title: uid, start: NOW, minutes: 45 })

/** The real operations, database and secrets file over a server that holds `server.events`. */
function setUp(events = [meetingNow('sync')]) {
  // The mocks read `server.events` and `clock.now` at the time of the call, so assigning to them
  // takes effect at the next sync.
  const server = { events }
  const clock = { now: NOW }
  const meetings = openTestStore()
  const db = meetings.rawDb()
  const { secrets, userDataDir } = testProfile()
  const connectionStore = createConnectionStore({ secrets, userDataDir })
  const probe = vi.fn<CalendarAdapter['probe']>(async () => {})
  // Writes the events out as iCalendar text and reads them back, so that the real parser and the
  // real expansion of recurrences run in these tests.
  const fetch = vi.fn<CalendarAdapter['listOccurrences']>((_, window) =>
    groupAndExpand(parseICalendarText(icsText(server.events)), window),
  )
  const push = vi.fn()
  const calendar = createCalendarIpcDeps({
    ...{ db, meetings, connectionStore, push },
    adapter: { probe, listOccurrences: fetch },
    now: () => clock.now,
  })

  /** Connects, and waits for the first sync. */
  async function connected(request: CalendarConnectRequest = feed()) {
    const answer = await calendar.connect(request)
    if (answer.status === 'error') throw new Error(answer.reason)
    const id = { connectionId: answer.connectionId }
    // `connect` answers before its sync is done, so the refresh is what guarantees that the events
    // are in.
    await calendar.refresh(id)
    // Clearing forgets the calls made so far but keeps the implementation, so the fetch goes on
    // answering.
    push.mockClear()
    fetch.mockClear()
    return id
  }

  return {
    ...{ calendar, server, clock, meetings, db, connectionStore, probe, fetch, push, connected },
    secretsFile: path.join(userDataDir, 'calendarSecrets.bin'),
    // Returns the spy, so a test can unlock the secrets again with `mockRestore`.
    lockSecrets: () => vi.spyOn(secrets, 'isAvailable').mockReturnValue(false),
    // The first connection, or undefined when there is none.
    connection: async () => (await calendar.listConnections())[0],
    // Reads the table itself, so it also sees events outside the window that a listing asks for.
    cachedIds: () => db.prepare('SELECT event_id FROM calendar_events ORDER BY 1').pluck().all(),
  }
}

describe('connecting', () => {
  test('names a calendar after its host, and answers before its events are in', async () => {
    const { calendar, push, connection } = setUp()

    // An empty name counts as no name, and the host takes its place.
    const answer = await calendar.connect({ ...feed(), name: '' })

    const name = 'feeds.example.com'
    expect(answer).toEqual({ status: 'connected', connectionId: expect.any(String), name })
    expect(await connection()).toMatchObject({ name, host: name, lastSyncedAt: null })
    // The first sync runs in the background after the answer, so its push has to be waited for.
    // The next line then checks that it was the only one.
    await expect.poll(() => push).toHaveBeenCalled()
    expect(push.mock.calls).toEqual([['kelo:calendar:eventsUpdated', expect.any(Object)]])
  })

  // The same reason can read differently by transport: a feed with nothing behind its address is
  // not a calendar, while an account fails at discovery. A plain `Error` becomes `unreachable` and
  // its text is not passed on. In the last row the address is refused before the probe, so the
  // failure given there plays no part.
  test.each([
    [feed(), new CalendarSyncError('auth'), 'invalid_credentials'],
    [feed(), new CalendarSyncError('blocked'), 'blocked_address'],
    [feed(), new CalendarSyncError('not_calendar'), 'not_a_calendar'],
    [feed(), new CalendarSyncError('not_found'), 'not_a_calendar'],
    [account(), new CalendarSyncError('protocol'), 'discovery_failed'],
    [account(), new CalendarSyncError('too_large'), 'too_large'],
    [account(), new Error('secret'), 'unreachable'],
    [{ ...account(), serverUrl: 'webcal://example.com' }, new Error(), 'invalid_url'],
  ])('stores nothing of a refused calendar: %#', async (request, failure, reason) => {
    const { calendar, probe, connectionStore, connection } = setUp()
    probe.mockRejectedValue(failure)

    expect(await calendar.connect(request)).toEqual({ status: 'error', reason })
    // Both places are checked, the row in the database and the secret in the store.
    expect([await connection(), connectionStore.list()]).toEqual([undefined, []])
  })

  test('leaves no row without its secret, and no secret without its row', async () => {
    const { calendar, db, connectionStore, lockSecrets, connection } = setUp()
    const refused = { status: 'error', reason: 'storage_unavailable' }

    const lock = lockSecrets()
    expect(await calendar.connect(feed())).toEqual(refused)
    expect(await connection()).toBeUndefined()

    lock.mockRestore()
    // SQLite now refuses to write, while the secrets are unlocked again. The secret must not stay
    // behind when its row cannot be stored.
    db.pragma('query_only = ON')
    expect(await calendar.connect(feed())).toEqual(refused)
    expect(connectionStore.list()).toEqual([])
    db.pragma('query_only = OFF')
  })

  test('gives the last place to one of two, and still repairs a connection at the limit', async () => {
    const { calendar, connected, connectionStore } = setUp([])
    const first = await connected({ ...account('old'), name: 'Work' })
    // One account and eight feeds make nine connections, which leaves one place below the limit of
    // ten.
    for (let token = 0; token < 8; token += 1) await connected(feed(token))

    const requests = [feed('a'), feed('b'), { ...account('new'), name: 'Ignored' }]
    // All three start at once but run in the order given. The first feed takes the tenth place,
    // the second finds the list full, and the account gets through because it is already there. It
    // keeps its old name and ignores the new one.
    expect(await Promise.all(requests.map(calendar.connect))).toMatchObject([
      { status: 'connected' },
      { reason: 'limit_reached' },
      { ...first, name: 'Work', alreadyConnected: true },
    ])
    expect(connectionStore.list()).toHaveLength(10)
    // The new password is stored under the old id, so links to the connection stay valid.
    expect(connectionStore.get(first.connectionId)).toEqual({ ...account('new'), ...first })
    await Promise.all((await calendar.listConnections()).map(calendar.refresh))
  })

  test('a server that hangs holds up the next change for 20 s only', async () => {
    const { calendar, probe } = setUp()
    vi.useFakeTimers()
    // Runs even when an expectation fails, so the fake clock does not leak into the next test.
    onTestFinished(() => void vi.useRealTimers())
    // A promise that never settles, so only a time limit can end the probe.
    probe.mockReturnValue(new Promise(() => {}))

    // The rename waits behind the connect in the same queue. After 20 s the probe gives up, the
    // rename gets its turn, and it answers that there is no connection `x`.
    const changes = [calendar.connect(feed()), calendar.rename({ connectionId: 'x', name: 'X' })]
    await vi.advanceTimersByTimeAsync(20_000)

    expect(await Promise.all(changes)).toMatchObject([
      { reason: 'unreachable' },
      { status: 'not_found' },
    ])
  })
})

describe('synchronising', () => {
  test('fetches the first and the last week that can be opened as a whole', async () => {
    // Months count from 0 here: the dates are 30 January, 2 February, 14 June and 17 June. The
    // second is a Monday and the third a Sunday, so the window has to be rounded out to whole
    // weeks to hold both.
    const { calendar, connected, cachedIds } = setUp([
      anEvent({ uid: 'before', start: new Date(2026, 0, 30) }),
      anEvent({ uid: 'first Monday', start: new Date(2026, 1, 2) }),
      anEvent({ uid: 'last Sunday', start: new Date(2026, 5, 14, 22) }),
      anEvent({ uid: 'later', start: new Date(2026, 5, 17) }),
    ])
    // This is a second sync of the same events, and it must not store them twice.
    await calendar.refresh(await connected())
    expect(cachedIds()).toEqual(['first Monday', 'last Sunday'])
  })

  test('replaces the window, keeps what has fallen out of it, and notes a partial listing', async () => {
    // Inside the window on 10 March, but before its start once the clock has moved to 20 March.
    const old = anEvent({ uid: 'old', start: '2026-02-10' })
    const { calendar, server, clock, connected, connection, cachedIds } = setUp([
      old,
      meetingNow('deleted'),
    ])
    const id = await connected()

    clock.now = Date.parse('2026-03-20T10:00:00Z')
    // The server now lists neither of the first two events. `deleted` lies inside the window and
    // goes, while `old` lies before it and stays. The repeated uid is stored once, and the event
    // on 30 February, a day that does not exist, costs the listing its completeness but not its
    // success.
    server.events = [meetingNow('new'), meetingNow('new'), anEvent({ start: '2026-02-30' })]

    expect(await calendar.refresh(id)).toEqual({ status: 'ok' })
    expect(cachedIds()).toEqual(['new', 'old'])
    expect(await connection()).toMatchObject({
      syncNote: 'truncated',
      lastSyncedAt: '2026-03-20T10:00:00.000Z',
    })
  })

  // A feed that is not found needs a new address from the user, so it asks for its secret again,
  // while the same answer from an account is a plain error. The last error quotes the address of
  // the feed, and the log must show `unknown` in its place.
  test.each([
    [account(), new CalendarSyncError('auth'), 'needs-reauth', 'auth'],
    [feed(), new CalendarSyncError('not_found'), 'needs-reauth', 'not_found'],
    [account(), new CalendarSyncError('not_found'), 'error', 'not_found'],
    [feed(), new Error(feed().url), 'error', 'unknown'],
  ])(
    'a failure keeps the events, and logs a bare reason: %#',
    async (request, failure, status, reason) => {
      const { calendar, fetch, push, connected, connection, cachedIds } = setUp()
      const id = await connected(request)
      const log = vi.spyOn(console, 'error')
      // Fails once only, so the connection's first sync has already stored its event and this one
      // must leave it there.
      fetch.mockRejectedValueOnce(failure)

      expect(await calendar.refresh(id)).toEqual({ status: 'error' })
      expect([(await connection())?.status, cachedIds()]).toEqual([status, ['sync']])
      expect(push).toHaveBeenCalledOnce()
      // Compares the whole list of calls, so a second line in the log would fail the test too.
      expect(log.mock.calls).toEqual([
        [`Kelo: calendar sync failed for connection ${id.connectionId}: ${reason}`],
      ])
    },
  )

  test('a secret that cannot be read is an error, and cannot be disconnected', async () => {
    const { calendar, fetch, connected, connection, cachedIds, lockSecrets } = setUp()
    const id = await connected()
    lockSecrets()

    expect(await calendar.refresh(id)).toEqual({ status: 'error' })
    await expect(calendar.disconnect(id)).rejects.toThrow('storage_unavailable')
    expect([(await connection())?.status, cachedIds()]).toEqual(['error', ['sync']])
    // Without a secret there is nothing to ask the server with, so the sync has to stop before the
    // fetch.
    expect(fetch).not.toHaveBeenCalled()
  })

  test('after its secrets are lost, a calendar can be added, and the others ask for theirs', async () => {
    const { calendar, connected, connectionStore, secretsFile } = setUp()
    const old = await connected(account())
    const other = await connected(feed())
    // The file is there but can no longer be read, which is different from secrets that are locked
    // for the moment.
    fs.writeFileSync(secretsFile, 'from another computer')

    expect(await calendar.refresh(old)).toEqual({ status: 'error' })
    // Connecting the same account again finds its old row, and writes a secrets file that can be
    // read.
    expect(await calendar.connect(account())).toMatchObject({ ...old, alreadyConnected: true })
    // The file can be read now but holds nothing for this connection. That is why it asks for its
    // secret instead of reporting an error.
    await calendar.refresh(other)
    expect(await calendar.listConnections()).toMatchObject([
      { ...old, status: 'connected' },
      { ...other, status: 'needs-reauth' },
    ])
    expect(connectionStore.list()).toHaveLength(1)
    // A connection without a secret can still be removed, unlike one whose secrets are locked.
    expect(await calendar.disconnect(other)).toEqual({ status: 'ok' })
  })

  test('a sync from a time when the clock was ahead is not recent', async () => {
    const { calendar, clock, connected } = setUp()
    // A year ahead, so that the sync is stamped with a time that later lies in the future.
    clock.now = NOW + 365 * 24 * 60 * MINUTE_MS
    await connected()
    await calendar.listEvents(ALWAYS)
    clock.now = NOW
    // The age of that sync is now minus 365 days. A check that only asks whether the age is below
    // a limit would take it for fresh and not sync for a year.
    expect(await calendar.listEvents(ALWAYS)).toMatchObject({ syncing: true })
  })

  test("the old password's refusal does not undo a repair made meanwhile", async () => {
    const { calendar, fetch, connected } = setUp()
    const id = await connected(account('old'))
    // Lets the test decide when the first fetch fails. Later fetches answer as usual, because the
    // mock replaces one call only.
    const slow = Promise.withResolvers<never>()
    fetch.mockReturnValueOnce(slow.promise)

    const refreshing = calendar.refresh(id)
    await calendar.connect(account('new'))
    // The refusal belongs to the old password but arrives after the new one is saved, so it must
    // not mark the connection as failed.
    slow.reject(new CalendarSyncError('auth'))

    expect(await refreshing).toEqual({ status: 'ok' })
  })

  test('events that arrive after a disconnect are dropped', async () => {
    const { calendar, connected, cachedIds } = setUp()
    const id = await connected()

    // The array starts the refresh first, so the disconnect happens while the fetch is under way.
    // The refresh then finds its connection gone.
    const answers = await Promise.all([calendar.refresh(id), calendar.disconnect(id)])

    expect(answers).toEqual([{ status: 'not_found' }, { status: 'ok' }])
    expect(cachedIds()).toEqual([])
  })

  // The flags stand for minutes 5, 6, 10 and 11 after the last good sync. At 5 it still counts as
  // recent, at 6 it does not. After a network failure the later listings try again, but a refused
  // password stays refused until the user changes it.
  test.each([
    ['unreachable', [false, true, true, true]],
    ['auth', [false, true, false, false]],
  ] as const)('after "%s", a listing tries again when that can help', async (reason, expected) => {
    const { calendar, clock, fetch, connected } = setUp()
    const id = await connected()
    fetch.mockRejectedValue(new CalendarSyncError(reason))
    const started: boolean[] = []

    for (const minutes of [5, 6, 10, 11]) {
      clock.now = NOW + minutes * MINUTE_MS
      const [{ occurrences, syncing }] = await Promise.all([
        calendar.listEvents(ALWAYS),
        minutes === 6 && calendar.refresh(id),
      ])
      expect(occurrences).toHaveLength(1)
      started.push(syncing)
      // Lets the failed sync finish, so that the next round does not find it still running.
      await nextTurn()
    }

    expect(started).toEqual(expected)
    // One fetch for each `true`: at minute 6 the listing and the refresh share a single one.
    expect(fetch).toHaveBeenCalledTimes(expected.filter(Boolean).length)
  })
})

describe('reading', () => {
  test('a day holds its timed events, and is as long as the local clock says', async () => {
    // Clocks in Berlin go forward on 29 March 2026, so that day has 23 hours, from 23:00 UTC on
    // the 28th to 22:00 UTC on the 29th. Adding 24 hours to midnight would let in `after`, which
    // starts at 22:00 UTC.
    vi.stubEnv('TZ', 'Europe/Berlin')
    const event = (uid: string, start: string) => anEvent({ uid, start })
    const { calendar, connected } = setUp([
      event('late', '2026-03-29T23:30+02:00'),
      event('overnight', '2026-03-28T23:30+01:00'),
      event('before', '2026-03-28T23:00+01:00'),
      event('after', '2026-03-30T00:00+02:00'),
      event('all day', '2026-03-29'),
    ])
    await connected()

    const { occurrences } = await calendar.listEventsForDay({ dateIso: '2026-03-29' })
    // `overnight` starts the evening before and reaches into the day, so it counts. The answer is
    // in order of start, not in the order the server gave.
    expect(occurrences.map(({ eventId }) => eventId)).toEqual(['overnight', 'late'])
  })

  test('knows the event of a recording as it is now, or as it was if the server is slow', async () => {
    const { calendar, connected, connection, server, clock, fetch } = setUp([])
    await connected()
    server.events = [meetingNow('planned since')]
    const log = vi.spyOn(console, 'error')
    const title = async () => {
      // The question stays at `NOW` while the clock moves on, so only the age of the sync changes
      // between the calls.
      const answer = await calendar.findOverlap({ instantUtc: new Date(NOW).toISOString() })
      return answer.matched && answer.title
    }

    // The last sync is still recent, so the new event is not fetched yet. One millisecond past
    // five minutes, it is.
    expect(await title()).toBe(false)
    clock.now += 5 * MINUTE_MS + 1
    expect(await title()).toBe('planned since')

    server.events = [meetingNow('planned instead')]
    clock.now += 5 * MINUTE_MS + 1
    fetch.mockRejectedValueOnce(new CalendarSyncError('unreachable'))
    // A listing starts its sync in the background, and that sync uses up the single failure.
    // Waiting for the log makes sure of this before the next question. The status stays
    // `connected`, because nobody asked for a refresh.
    await calendar.listEvents(ALWAYS)
    await expect.poll(() => log).toHaveBeenCalled()
    expect((await connection())?.status).toBe('connected')
    expect(await title()).toBe('planned instead')

    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    fetch.mockReturnValue(new Promise(() => {}))
    clock.now += 5 * MINUTE_MS + 1
    const late = title()
    // The fetch never answers, so only the limit on waiting can end the call, and the cached event
    // is used.
    await vi.runAllTimersAsync()
    expect(await late).toBe('planned instead')
  })

  test('offers a recording the title, the head count and the names of those expected', async () => {
    const attendees = [
      { email: 'anna@example.com', name: 'Анна' },
      { email: 'hall@example.com', name: 'Зал', isRoom: true },
      { email: 'boris@example.com', name: 'Борис', answer: 'DECLINED' as const },
      { email: 'nameless@example.com' },
      { email: 'urn:group', name: 'Рассылка' },
      { email: 'anna@example.org', name: 'Анна' },
      { email: 'vera@example.com', name: 'Вера', answer: 'TENTATIVE' as const },
    ]
    const event = anEvent({ uid: 'e', title: 'я'.repeat(300), start: NOW, attendees })
    const { calendar, meetings, connected } = setUp([event])
    const link = { ...(await connected()), eventId: 'e' }
    const meeting = { meetingId: meetings.add(aMeeting()).id }

    // Five minutes before the start is close enough to match. The title of 300 letters is cut to
    // 200.
    expect(await calendar.findOverlap({ instantUtc: '2026-03-10T09:55:00Z' })).toEqual({
      ...link,
      matched: true,
      title: 'я'.repeat(200),
      attendeeCount: 5,
    })
    // The names come from the linked event, so there are none before the link is made.
    expect(await calendar.speakerNameSuggestions(meeting)).toEqual([])
    await calendar.linkMeeting({ ...meeting, ...link })
    // Two addresses with the name Анна give one suggestion. The room, the one who declined, the
    // group address and the one without a name give none.
    expect(await calendar.speakerNameSuggestions(meeting)).toEqual(['Анна', 'Вера'])
  })
})

describe('links by hand', () => {
  async function withMeetingAndNote() {
    const context = setUp()
    context.meetings.add(aMeeting({ id: 'meeting' }))
    context.meetings.add(aMeeting({ id: 'note', kind: 'note' }))
    return { ...context, event: { ...(await context.connected()), eventId: 'sync' } }
  }

  test('an event takes one item, until that lets go of it', async () => {
    const { calendar, connected, event } = await withMeetingAndNote()
    const link = (meetingId: string, change = {}) =>
      calendar.linkMeeting({ meetingId, ...event, applyEventTime: true, ...change })

    await link('meeting')
    // Linking the same pair again is allowed. The recorded meeting keeps its own 30 minutes and
    // only its plan follows the event, whereas the note below takes over the event's start and its
    // 45 minutes.
    expect(await link('meeting')).toMatchObject({
      calendarEventTitle: 'sync',
      calendarLinkManual: true,
      plannedEndUtc: '2026-03-10T10:45:00.000Z',
      durationMin: 30,
    })
    await expect(link('note')).rejects.toThrow('calendar_event_taken')
    await expect(link('note', { connectionId: 'other' })).rejects.toThrow('calendar_event_missing')
    await expect(link('nothing')).rejects.toThrow('meeting_not_found')
    // An event is identified by its connection and its id together, so the same id in another
    // calendar is free.
    await link('note', await connected(feed('with an event of the same id')))

    await calendar.unlinkMeeting({ meetingId: 'meeting' })
    expect(await link('note')).toMatchObject({
      startedAtUtc: '2026-03-10T10:00:00.000Z',
      durationMin: 45,
    })
  })

  test('a disconnect takes the title from a link, and leaves its planned times', async () => {
    const { calendar, meetings, connected, event } = await withMeetingAndNote()
    const other = await connected(feed('other'))
    await calendar.linkMeeting({ meetingId: 'meeting', ...event })
    // `other` comes last and replaces the connection of `event`, while the event id stays.
    await calendar.linkMeeting({ meetingId: 'note', ...event, ...other })

    await calendar.disconnect(event)

    // The other calendar holds the same event, but the note has taken it, so the meeting's link
    // cannot move there.
    expect(meetings.get('meeting')?.calendarEventTitle).toBeUndefined()
    expect(meetings.get('meeting')?.plannedStartUtc).toBe('2026-03-10T10:00:00.000Z')
    expect(meetings.get('note')?.calendarEventTitle).toBe('sync')
    expect((await calendar.listEvents(ALWAYS)).occurrences).toMatchObject([other])
    expect(await calendar.disconnect(event)).toEqual({ status: 'not_found' })
  })

  test('a calendar that is added again, or was before, gets its meetings back', async () => {
    const { calendar, meetings, connected, push, event } = await withMeetingAndNote()
    await calendar.linkMeeting({ meetingId: 'meeting', ...event })
    await calendar.disconnect(event)
    // The new connection has another id, and the link has to follow the event to it.
    const again = await connected(feed('a new link'))
    expect(meetings.get('meeting')).toMatchObject({
      calendarConnectionId: again.connectionId,
      calendarEventTitle: 'sync',
      calendarLinkManual: true,
    })

    const third = await connected(feed('a third'))
    await calendar.disconnect(again)
    expect(meetings.get('meeting')?.calendarConnectionId).toBe(third.connectionId)
    // `connected` cleared the earlier pushes, so this one comes from the disconnect that moved the
    // link to the third calendar.
    expect(push).toHaveBeenCalledWith('kelo:meetingStored', meetings.get('meeting'))
  })

  test.each(['before', 'after'])(
    'a new link that is added %s the dead one is deleted gives old meetings their events back',
    async (order) => {
      const past = '2025-06-10T10:00:00Z'
      const events = ['old', 'of others'].map((uid) => anEvent({ uid, title: uid, start: past }))
      const { calendar, meetings, clock, connected, cachedIds } = setUp(events)
      const meetingId = meetings.add(aMeeting()).id
      // With the clock set back, the old events lie inside the window of the first sync and can be
      // linked. Nine months later they lie far outside it.
      clock.now = Date.parse(past)
      const dead = await connected()
      await calendar.linkMeeting({ meetingId, ...dead, eventId: 'old' })
      clock.now = NOW

      if (order === 'after') await calendar.disconnect(dead)
      const again = await connected(feed('a new link'))
      if (order === 'before') await calendar.disconnect(dead)
      // In the `before` order, the first sync of the new link ran while the old calendar was still
      // there. This one runs after the disconnect.
      await calendar.refresh(again)

      expect(meetings.get(meetingId)).toMatchObject({
        calendarConnectionId: again.connectionId,
        calendarEventTitle: 'old',
      })
      // Only the event that an old meeting needs is brought back from the past, not its
      // neighbours.
      expect(cachedIds()).toEqual(['old'])
    },
  )

  test('a crowded past, read for an old meeting, hides nothing of this week', async () => {
    const past = '2025-06-10T10:00:00Z'
    // Ten occurrences a day over the 273 days to `NOW` make more than 2,700. They must not crowd
    // out the ones of the current window.
    const lines = ['RRULE:FREQ=DAILY;BYHOUR=8,9,10,11,12,13,14,15,16,17']
    const { calendar, meetings, clock, connected, cachedIds } = setUp([
      anEvent({ uid: 'old', start: past }),
      anEvent({ uid: 'often', start: past, lines }),
    ])
    const meetingId = meetings.add(aMeeting()).id
    clock.now = Date.parse(past)
    const dead = await connected()
    await calendar.linkMeeting({ meetingId, ...dead, eventId: 'old' })

    clock.now = NOW
    await calendar.disconnect(dead)
    await connected(feed('a new link'))
    // The disconnect removed the rows of the dead calendar, so a match here comes from the new
    // link. Occurrences carry the uid within a longer id.
    expect(cachedIds()).toContainEqual(expect.stringContaining('often'))
  })

  test('only a note can be given a time, or lose it', async () => {
    const { calendar } = await withMeetingAndNote()
    const schedule = (meetingId: string, startedAtMs: number | null) =>
      calendar.updateNoteSchedule({ meetingId, startedAtMs, durationMin: 20 })

    expect((await schedule('note', NOW)).startedAtUtc).toBe('2026-03-10T10:00:00.000Z')
    // Null takes the start away, even though a duration is still passed along.
    expect((await schedule('note', null)).startedAtUtc).toBeUndefined()
    await expect(schedule('meeting', NOW)).rejects.toThrow('meeting_not_note')
  })
})
