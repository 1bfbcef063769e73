import fs from 'node:fs'
import path from 'node:path'
import { gzipSync } from 'node:zlib'
import type { CalendarEventRefInput } from '@kelo/validation'
import { DEFAULT_PROJECT_NAME } from '../../../src/shared/meetings/projects.ts'
import { MINUTE_MS } from '../../../src/shared/time.ts'
import { anEvent, BERLIN_ZONE, vevent } from '../../support/calendar/events.ts'
import { PRIVATE_HOST, UNTRUSTED_HOST } from '../../support/calendar/network.ts'
import { filesAsSinks } from '../product/leaks.ts'
import type { Installation, RunningKelo } from '../support/kelo.ts'
import { seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'

const DAY = 24 * 60 * MINUTE_MS
const TODAY = Math.floor(Date.now() / DAY) * DAY

const iso = (ms: number) => new Date(ms).toISOString()
const date = (daysAhead: number) => iso(TODAY + daysAhead * DAY).slice(0, 10)
const digits = (daysAhead: number) => date(daysAhead).replaceAll('-', '')

async function listEvents({ bridge }: RunningKelo) {
  const window = { windowStartUtc: iso(TODAY), windowEndUtc: iso(TODAY + 5 * DAY) }
  return (await bridge.keloCalendar.listEvents(window)).occurrences
}

const titles = async (app: RunningKelo) => (await listEvents(app)).map(({ title }) => title)

/** Where Kelo's files, its log or its answers give one of the secrets away. */
function leaks(kelo: Installation, answers: unknown, secrets: string[]): string[] {
  const places = {
    ...Object.fromEntries(filesAsSinks(kelo.userData)),
    log: kelo.log(),
    answers: JSON.stringify(answers),
  }
  return Object.entries(places)
    .filter(([, content]) => secrets.some((secret) => content.includes(secret)))
    .map(([place]) => place)
}

test('an account and a feed show the same events, at the right times', async ({
  kelo,
  calendars,
}) => {
  const inBerlin = (day: string, time: string) => `;TZID=Europe/Berlin:${day}T${time}00`
  // One began in winter and one in summer, so one of them has been through a clock change.
  const lastYear = new Date().getUTCFullYear() - 1
  const daily = (title: string, since: string, time: string, ...lines: string[]) =>
    vevent(
      `UID:${title}`,
      `SUMMARY:${title}`,
      `DTSTART${inBerlin(`${lastYear}${since}`, time)}`,
      'DURATION:PT30M',
      `RRULE:FREQ=DAILY;UNTIL=${digits(2)}T200000Z`,
      ...lines,
    )
  const events = [
    BERLIN_ZONE,
    daily('Winter', '0115', '1000', `EXDATE${inBerlin(digits(1), '1000')}`),
    daily('Summer', '0715', '1200'),
    vevent(
      'UID:Summer',
      'SUMMARY:Moved',
      `RECURRENCE-ID${inBerlin(digits(2), '1200')}`,
      `DTSTART${inBerlin(digits(3), '1500')}`,
      'DURATION:PT30M',
    ),
    anEvent({ title: 'Holiday', start: date(4) }),
  ]
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge

  const account = await calendars.connectAccount(keloCalendar, events)
  const feed = await calendars.connectFeed(keloCalendar, events)
  await keloCalendar.connect({ ...account.request, serverUrl: account.calendarUrl() })

  const connections = await keloCalendar.listConnections()
  expect(connections.map(({ name }) => name)).toEqual([account.host, feed.host, account.host])
  const berlinClock = new Intl.DateTimeFormat('sv', {
    timeZone: 'Europe/Berlin',
    dateStyle: 'short',
    timeStyle: 'short',
  })
  for (const { connectionId } of connections) {
    const shown = async () =>
      (await listEvents(app))
        .filter((event) => event.connectionId === connectionId)
        .map(({ title, startUtc, isAllDay }) => [
          title,
          isAllDay ? startUtc : berlinClock.format(new Date(startUtc)),
        ])
    await expect.poll(shown).toEqual([
      ['Winter', `${date(0)} 10:00`],
      ['Summer', `${date(0)} 12:00`],
      ['Summer', `${date(1)} 12:00`],
      ['Winter', `${date(2)} 10:00`],
      ['Moved', `${date(3)} 15:00`],
      ['Holiday', iso(TODAY + 4 * DAY)],
    ])
  }
})

test('a connection lives through changes, a new password and outages, and leaks nothing', async ({
  kelo,
  calendars,
}) => {
  const event = (title: string, day: number) => anEvent({ title, start: date(day) })
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge
  const account = await calendars.connectAccount(keloCalendar, [event('Draft', 1)])
  const feed = await calendars.connectFeed(keloCalendar, [event('Feed', 2)])
  const [accountId, feedId] = [
    { connectionId: account.connectionId },
    { connectionId: feed.connectionId },
  ]
  const statuses = async () => (await keloCalendar.listConnections()).map(({ status }) => status)

  await account.setEvents([event('Final', 1)])
  await keloCalendar.refresh(accountId)
  await keloCalendar.rename({ ...accountId, name: 'Работа' })
  expect(await titles(app)).toEqual(['Final', 'Feed'])

  const outdated = { ...account.request }
  account.changePassword()
  expect(await keloCalendar.refresh(accountId)).toEqual({ status: 'error' })
  expect(await keloCalendar.connect(outdated)).toEqual({
    status: 'error',
    reason: 'invalid_credentials',
  })
  expect(await statuses()).toEqual(['needs-reauth', 'connected'])
  expect(await keloCalendar.connect(account.request)).toEqual({
    ...accountId,
    status: 'connected',
    name: 'Работа',
    alreadyConnected: true,
  })
  await app.quit()

  const restarted = await kelo.launch()
  expect(await keloCalendar.refresh(accountId)).toEqual({ status: 'ok' })
  await (await calendars.radicale()).close()
  feed.failWith(503)
  await Promise.all([accountId, feedId].map((id) => keloCalendar.refresh(id)))
  expect(await statuses()).toEqual(['error', 'error'])
  expect(await titles(restarted)).toEqual(['Final', 'Feed'])

  const answers = [await keloCalendar.listConnections(), await listEvents(restarted)]
  const secrets = [outdated.password, account.request.password, feed.token]
  expect(leaks(kelo, answers, secrets)).toEqual([])
  expect(leaks(kelo, [], [feed.host]), 'the search reads the database').not.toEqual([])

  for (const id of [accountId, feedId]) await keloCalendar.disconnect(id)
  expect([await statuses(), await titles(restarted)]).toEqual([[], []])
  const secretsFile = fs.readFileSync(path.join(kelo.userData, 'calendarSecrets.bin'))
  expect(await restarted.host.decrypt(secretsFile)).toBe('[]')
})

test('unsafe addresses and hostile servers are refused', async ({ kelo, calendars }) => {
  const { keloCalendar } = (await kelo.launch()).bridge
  const { serve, requests } = await calendars.feedServer()
  const calendar = (host?: string) => serve((response) => response.end('BEGIN:VCALENDAR'), host)
  const bomb = gzipSync(Buffer.alloc(64 * 1024 * 1024))
  const gzip = { 'content-encoding': 'gzip' }

  const refusals = [
    [calendar('127.0.0.1'), 'blocked_address'],
    [calendar(PRIVATE_HOST), 'blocked_address'],
    [calendar().replace('https', 'http'), 'insecure_url'],
    [calendar(UNTRUSTED_HOST), 'unreachable'],
    [serve((response) => response.writeHead(200, gzip).end(bomb)), 'too_large'],
  ] as const
  for (const [url, reason] of refusals) {
    expect(await keloCalendar.connect({ transport: 'ics', url })).toEqual({
      status: 'error',
      reason,
    })
  }

  const location = calendar('thief.example.org')
  const serverUrl = serve((response) => response.writeHead(307, { location }).end())
  const login = { serverUrl, username: 'anna', password: 'correct-horse' }
  expect(await keloCalendar.connect({ transport: 'caldav', ...login })).toEqual({
    status: 'error',
    reason: 'redirect_blocked',
  })

  expect(requests).toHaveLength(2)
  const tokens = refusals.map(([url]) => path.basename(url))
  expect(leaks(kelo, await keloCalendar.listConnections(), [login.password, ...tokens])).toEqual([])
})

test('imports and notes find their events, and an event takes only one', async ({
  kelo,
  calendars,
}) => {
  const at = (hour: number) => TODAY - DAY + hour * 60 * MINUTE_MS
  const attendees = [{ email: 'anna@example.com', name: 'Анна' }]
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge
  const { connectionId } = await calendars.connectFeed(
    keloCalendar,
    [9, 11, 13, 15].map((hour) => anEvent({ uid: `at ${hour}`, start: at(hour), attendees })),
  )
  const notePath = kelo.scratch('note.md')
  fs.writeFileSync(notePath, 'Итоги')
  const note = { path: notePath, title: 'Итоги', project: DEFAULT_PROJECT_NAME, durationMin: 30 }
  const addNote = (hour: number, linkEventRef?: CalendarEventRefInput) =>
    app.bridge.kelo.addNote({ ...note, startedAtMs: at(hour), linkEventRef })

  const imported = await seedMeeting(kelo, app, { startedAtMs: at(9), upTo: 'audio' })
  const meeting = { meetingId: imported.id }
  expect(imported).toMatchObject({ calendarEventId: 'at 9', plannedEndUtc: iso(at(10)) })
  expect(await keloCalendar.speakerNameSuggestions(meeting)).toEqual(['Анна'])

  expect((await addNote(9)).calendarEventId).toBeUndefined()
  expect((await addNote(11)).calendarEventId).toBe('at 11')
  expect(await addNote(15, { connectionId, eventId: 'at 13' })).toMatchObject({
    calendarEventId: 'at 13',
    calendarLinkManual: true,
  })

  const linkTo = (eventId: string) =>
    keloCalendar.linkMeeting({ ...meeting, connectionId, eventId })
  await expect(linkTo('at 11')).rejects.toThrow('calendar_event_taken')
  expect(await linkTo('at 15')).toMatchObject({
    calendarEventId: 'at 15',
    calendarLinkManual: true,
  })
  expect((await addNote(9)).calendarEventId).toBe('at 9')
})
