/*
 * Tests the CalDAV adapter from the outside, through `listOccurrences` and `probe`. One test talks
 * to a running Radicale server; the others replace `Http` with a script of answers, for behaviour
 * that such a server does not show. `listing` folds each outcome into one string, so a success, a
 * cut-off list and a failure can be compared alike. Most scripts start from `WALK`, a complete
 * discovery, and change single answers in it.
 */
import { inspect } from 'node:util'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { anEvent, icsText } from '../../../../../test/support/calendar/events.ts'
import { testNetwork } from '../../../../../test/support/calendar/network.ts'
import { startRadicale } from '../../../../../test/support/calendar/radicale.ts'
import { createSafeHttp, type Http } from '../../net/safeHttp.ts'
import type { CalDavSource } from '../contract.ts'
import type { CalendarSyncError } from '../syncError.ts'
import { createCaldavAdapter } from './caldav.ts'

/**
 * Events outside this month must not be listed, which is what "Next year" checks below.
 */
const MARCH = {
  windowStartUtc: '2026-03-01T00:00:00.000Z',
  windowEndUtc: '2026-04-01T00:00:00.000Z',
}
const start = '2026-03-10T10:00:00Z'

/** The sorted titles, with a mark when some are missing, or the reason of the failure. */
function listing(http: Http, source: CalDavSource): Promise<string> {
  // An empty string thus stands for a success without events, not for a failure.
  return createCaldavAdapter(http)
    .listOccurrences(source, MARCH)
    .then(
      ({ occurrences, truncated }) =>
        [...occurrences.map(({ title }) => title).sort(), ...(truncated ? ['…'] : [])].join(),
      (error: CalendarSyncError) => error.reason,
    )
}

test('finds the calendars of a real server from any address on it', async () => {
  const radicale = await startRadicale()
  onTestFinished(radicale.close)
  const account = await radicale.addAccount([
    anEvent({ title: 'R&D <1>', start }),
    anEvent({ title: 'Next year', start: '2027-03-10' }),
  ])
  await account.setEvents([anEvent({ title: 'Ужин', start })], 'home')
  // Each call builds a new client, so nothing found for one address can help the next.
  const from = (change: Partial<CalDavSource>) =>
    listing(createSafeHttp(testNetwork), { ...account.request, ...change })

  expect(await from({})).toBe('R&D <1>,Ужин')
  expect(await from({ serverUrl: new URL('..', account.calendarUrl()).href })).toBe('R&D <1>,Ужин')
  // The address is itself a calendar, so discovery stops there and the account's other calendar is
  // left out.
  expect(await from({ serverUrl: account.calendarUrl('home') })).toBe('Ужин')
  expect(await from({ password: 'wrong' })).toBe('auth')
})

describe('servers that Radicale cannot play', () => {
  const ORIGIN = 'https://dav.example.com'
  const SOURCE = { transport: 'caldav', serverUrl: ORIGIN, username: 'me', password: 'pw' } as const

  /** By "METHOD /path": a multistatus body, or a bare status. Everything else is a 404. */
  type Script = Record<string, string | number>

  function scripted(script: Script) {
    const asked: string[] = []
    const http: Http = {
      async request(url, { method }) {
        // A URL on another origin keeps its full form, so it matches no key of the script and
        // would show up in `asked`.
        const question = `${method} ${url.replace(ORIGIN, '')}`
        const answer = script[question] ?? 404
        asked.push(question)
        // A string is answered with 207, even an empty one; a number becomes the status of an
        // answer without a body.
        const isBody = typeof answer === 'string'
        return { status: isBody ? 207 : answer, body: isBody ? answer : '', headers: {}, url }
      },
    }
    return { asked, http, list: () => listing(http, SOURCE) }
  }

  const link = (name: string, href: string) => `<${name}><href>${href}</href></${name}>`
  const propstat = (status: number, properties: string) =>
    `<propstat><prop>${properties}</prop><status>HTTP/1.1 ${status} X</status></propstat>`
  const holding = (component: string) =>
    `<supported-calendar-component-set><comp name="${component}"/></supported-calendar-component-set>`
  // `rest` adds further propstats beside the resource type, such as the kinds of component that
  // the calendar holds.
  const calendar = (href: string, rest = '') =>
    `<response><href>${href}</href>${propstat(200, '<resourcetype><C:calendar/></resourcetype>')}${rest}</response>`
  const data = (title: string) =>
    `<C:calendar-data>${icsText([anEvent({ title, start })])}</C:calendar-data>`

  // The keys stand in the order in which the requests are expected. "/wrong/" sits in a propstat
  // with status 404, so it must not be taken for the home set. In the listing, "work/" and
  // "/home/work/" are one calendar, and port 443 is the default of https, so "team" is on the
  // user's origin. A 404 for its component set must not exclude it. The home itself, the tasks,
  // the plain folder, the other hosts, ports and schemes and the address with credentials must not
  // be queried.
  const WALK: Script = {
    'PROPFIND /':
      propstat(200, link('current-user-principal', '/me/')) +
      propstat(404, link('calendar-home-set', '/wrong/')),
    'PROPFIND /me/': link('calendar-home-set', '/home/'),
    'PROPFIND /home/': [
      calendar('/home/'),
      calendar('work/', propstat(200, holding('VEVENT'))),
      calendar('/home/work/'),
      calendar(`${ORIGIN}:443/home/team/`, propstat(404, '<supported-calendar-component-set/>')),
      calendar('tasks/', propstat(200, holding('VTODO'))),
      '<response><href>files/</href><resourcetype><collection/></resourcetype></response>',
      ...['//example.org/', `${ORIGIN}:8443/`, 'http://dav.example.com/'].map((href) =>
        calendar(href),
      ),
      calendar('https://a:b@dav.example.com/home/x/'),
    ].join(''),
    'REPORT /home/work/': data('work'),
    'REPORT /home/team/': data('team'),
  }

  test("asks each event calendar of the user's own origin once", async () => {
    const { asked, list } = scripted(WALK)
    expect(await list()).toBe('team,work')
    // Comparing the whole list proves both the order and that "work", although listed twice, is
    // queried once.
    expect(asked).toEqual(Object.keys(WALK))
  })

  // Each script is laid over `WALK`. In the first case the start is busy, yet the well-known
  // address still leads to the calendars, so the 503 does not matter. In the others no calendar is
  // found, and the status of a query to the start address decides: 207 lists its events, 404 gives
  // "not_found" and 500 "protocol".
  test.each<[string, Script, string]>([
    [
      'the well-known address',
      { 'PROPFIND /': 503, 'PROPFIND /.well-known/caldav': link('calendar-home-set', '/home/') },
      'team,work',
    ],
    [
      'a query, when the home set lies elsewhere',
      {
        'PROPFIND /me/': link('calendar-home-set', '//example.org/home/'),
        'REPORT /': data('root'),
      },
      'root',
    ],
    ['nothing', { 'PROPFIND /': 404 }, 'not_found'],
    ['a query that is not understood', { 'PROPFIND /': 404, 'REPORT /': 500 }, 'protocol'],
  ])('falls back to %s', async (_, change, expected) => {
    expect(await scripted({ ...WALK, ...change }).list()).toBe(expected)
  })

  // A calendar that answers 404 is left out and the rest is kept, whereas 403, 429 or 503 fails
  // the whole listing, as a partial one would look complete.
  test.each([
    ['REPORT /home/work/', 404, 'team'],
    ['REPORT /home/work/', 403, 'auth'],
    ['REPORT /home/work/', 503, 'unreachable'],
    ['REPORT /home/work/', 429, 'unreachable'],
    ['PROPFIND /home/', 408, 'unreachable'],
    ['PROPFIND /me/', 502, 'unreachable'],
    ['PROPFIND /', 503, 'unreachable'],
    ['PROPFIND /', 501, ''],
  ])('%s answering %i gives "%s"', async (question, status, expected) => {
    // The empty "REPORT /" lets the last fallback succeed without events. A 501 at the start gets
    // that far and gives an empty list, while a 503 must be reported before it.
    expect(await scripted({ ...WALK, 'REPORT /': '', [question]: status }).list()).toBe(expected)
  })

  // Of 30 calendars 20 are queried. With answers of 9 MiB, two fit into 25 MiB and the third would
  // make 27; by then the four workers have sent their first queries and two more, hence six. One
  // block with an event and 1999 empty ones reach the cap of 2000 exactly, which already counts as
  // cut off.
  test.each([
    ['calendars', 30, data('e'), 20],
    ['bytes', 10, data('e').padEnd(9 * 1024 * 1024), 6],
    ['blocks', 1, data('e') + '<calendar-data/>'.repeat(1999), 1],
  ])('stops at the cap on %s, and says so', async (_, count, body, queries) => {
    const paths = Array.from({ length: count }, (_, index) => `/home/${index}/`)
    const { asked, list } = scripted({
      ...WALK,
      'PROPFIND /home/': paths.map((path) => calendar(path)).join(''),
      ...Object.fromEntries(paths.map((path) => [`REPORT ${path}`, body])),
    })

    expect(await list()).toMatch(/^(e,)+…$/)
    expect(asked.filter((question) => question.startsWith('REPORT'))).toHaveLength(queries)
  })

  test('gives up after a minute, and asks nothing further', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const { asked, http } = scripted(WALK)
    // The question is recorded at once and only its answer takes 35 seconds. The second request
    // starts at 35 and would end at 70, past the budget of 60.
    const slow: Http['request'] = (...args) =>
      new Promise((resolve) => setTimeout(resolve, 35_000, http.request(...args)))

    // Not awaited yet, because the fake clock has to move while the listing is pending.
    const outcome = listing({ request: slow }, SOURCE)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await outcome).toBe('unreachable')
    // Lets the late second answer arrive, to show that no third request follows it.
    await vi.runAllTimersAsync()
    expect(asked).toHaveLength(2)
  })

  test('lets nothing of an unexpected error out', async () => {
    const request = () => Promise.reject(new Error(`${ORIGIN} hunter2`))
    const error = await createCaldavAdapter({ request })
      .probe(SOURCE)
      .catch((error) => error)
    expect(error.reason).toBe('unreachable')
    // `inspect` prints the message, the stack and a `cause`, so wrapping the original error would
    // fail here too.
    expect(inspect(error)).not.toMatch(/example|hunter2/)
  })
})
