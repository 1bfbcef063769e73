/*
 * Checks the path from iCalendar text to cached occurrences. Each test builds events as text, has
 * them parsed and expanded within a window, and compares the UTC instants, ids and fields that
 * come out. Most cases are small tables of property lines with the result expected of them. The
 * later ones feed in rules, sizes and damage that a calendar from outside may contain, and check
 * that the loss stays with the event that caused it and that the truncated flag tells whether
 * something in the window may be missing.
 */
import { calendarOccurrenceSchema } from '@kelo/validation'
import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import { anEvent, icsText, vevent } from '../../../../test/support/calendar/events.ts'
import { groupAndExpand } from './expand.ts'
import { parseICalendarText } from './parse.ts'

type Options = Partial<Parameters<typeof groupAndExpand>[1]>

/**
 * The end is exclusive, so every month and day falls in this window once. That is why the expected
 * values can leave out the year.
 */
const YEAR = {
  windowStartUtc: '2026-03-01T00:00:00.000Z',
  windowEndUtc: '2027-03-01T00:00:00.000Z',
}
const BERLIN = 'TZID=Europe/Berlin'

/**
 * Options are spread last, so a test can move one end of the window and keep the other.
 */
const expand = (events: string[], options?: Options) =>
  groupAndExpand(parseICalendarText(icsText(events)), { ...YEAR, ...options })

/** An event of the one UID "a", its further lines divided by bars. */
const event = (lines: string) => vevent('UID:a', 'SUMMARY:Sync', ...lines.split(' | '))
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)
/**
 * Cuts 2026-03-10T10:00:00.000Z to 03-10 10:00. The year and the seconds are lost, so tests that
 * depend on either compare the full instant.
 */
const short = (instant: string) => instant.slice(5, 16).replace('T', ' ')

/**
 * Also asserts that nothing was truncated, so it suits only cases without loss. No occurrences
 * give an empty string.
 */
async function startsOf(events: string[], options?: Options): Promise<string> {
  const { occurrences, truncated } = await expand(events, options)
  expect(truncated).toBe(false)
  return occurrences.map(({ startUtc }) => short(startUtc)).join(', ')
}

describe('times', () => {
  // A time that the clock skips takes the offset from before the change: 02:30 in Berlin at +1 is
  // 01:30 UTC. One that occurs twice means the first pass, at +2, hence 00:30. The unknown zone in
  // the last row does no harm because a date never has its zone looked up.
  test.each([
    ['floating, as UTC', ':20260310T100000', '03-10 10:00'],
    ['in a quoted zone', ';TZID="Europe/Berlin":20260310T100000', '03-10 09:00'],
    ['in a Windows zone', ';TZID=Russian Standard Time:20260310T100000', '03-10 07:00'],
    ['half an hour off', ';TZID=America/St_Johns:20261210T100000', '12-10 13:30'],
    ['hours before a clock change', ';TZID=Australia/Sydney:20261003T180000', '10-03 08:00'],
    ['just after one', ';TZID=America/New_York:20260308T030000', '03-08 07:00'],
    ['that the clock skips', `;${BERLIN}:20260329T023000`, '03-29 01:30'],
    ['that the clock repeats', `;${BERLIN}:20261025T023000`, '10-25 00:30'],
    ['on a date, whatever its zone', ';VALUE=DATE;TZID=Mars:20260310', '03-10 00:00'],
  ])('a start %s', async (_, start, expected) => {
    expect(await startsOf([event(`DTSTART${start}`)])).toBe(expected)
  })

  // DTEND wins over DURATION: 13:00 in Berlin is 12:00 UTC, not 10:45. A date whose end is missing
  // or not after its start lasts one day. The huge duration lies beyond what a Date can hold and
  // has to be clamped instead of failing.
  test.each([
    ['DTSTART:20260310T100000Z', '03-10 10:00'],
    ['DTSTART:20260310T100000Z | DURATION:PT45M', '03-10 10:45'],
    [`DTSTART:20260310T100000Z | DURATION:PT45M | DTEND;${BERLIN}:20260310T130000`, '03-10 12:00'],
    ['DTSTART:20260310', '03-11 00:00'],
    ['DTSTART:20260310 | DTEND:20260309', '03-11 00:00'],
    ['DTSTART:20260310 | DTEND:20260313', '03-13 00:00'],
    ['DTSTART:20260310 | DURATION:P999999999W', '12-31 23:59'],
  ])('%s ends at %s, alone or in a series', async (lines, end) => {
    // An empty rule is falsy, so the event is expanded as a single one, while COUNT=1 sends it
    // through the series code. Both paths must agree on the end.
    for (const rule of ['', 'FREQ=DAILY;COUNT=1']) {
      const { occurrences } = await expand([event(`${lines} | RRULE:${rule}`)])
      expect(occurrences.map(({ endUtc }) => short(endUtc))).toEqual([end])
    }
  })

  test('lists what reaches into the window, and not what only touches it', async () => {
    // Each instance runs from 22:00 to 00:00 UTC. The one of 1 March ends at midnight, so a window
    // that opens a second earlier includes it and one that opens at midnight does not. The
    // window's end at 22:00 likewise shuts out the instance that starts at that moment.
    const nightly = event(`DTSTART;${BERLIN}:20260228T230000 | DURATION:PT2H | RRULE:FREQ=DAILY`)
    const within = (windowStartUtc: string) =>
      startsOf([nightly], { windowStartUtc, windowEndUtc: '2026-03-03T22:00:00.000Z' })

    expect(await within('2026-03-01T23:59:59.000Z')).toBe('03-01 22:00, 03-02 22:00')
    expect(await within('2026-03-02T00:00:00.000Z')).toBe('03-02 22:00')
  })
})

describe('series', () => {
  // Ends inside the rule, so a case can continue it with a semicolon or begin a new line with a
  // bar. The clocks change on 29 March, which moves 10:00 in Berlin from 09:00 to 08:00 UTC.
  const SUNDAYS = `DTSTART;${BERLIN}:20260322T100000 | DURATION:PT30M | RRULE:FREQ=WEEKLY`
  const ALL = '03-22 09:00, 03-29 08:00, 04-05 08:00'
  const FIRST_TWO = '03-22 09:00, 03-29 08:00'

  // An UNTIL or EXDATE without a zone is read on the series' own clock, and an UNTIL that is a
  // bare date includes that whole day. Other zones are compared by instant: 17:00 in Tokyo is
  // 10:00 in Berlin, whereas 10:00 UTC is noon there and excludes nothing. An excluded instance
  // still uses up one of the COUNT.
  test.each([
    [';COUNT=3', ALL],
    [';UNTIL=20260405T080000Z', ALL],
    [';UNTIL=20260405T075959Z', FIRST_TWO],
    [';UNTIL=20260405T100000', ALL],
    [';UNTIL=20260405T095959', FIRST_TWO],
    [';UNTIL=20260405', ALL],
    [`;COUNT=3 | EXDATE;${BERLIN}:20260405T100000`, FIRST_TWO],
    [';COUNT=3 | EXDATE:20260405T080000Z', FIRST_TWO],
    [';COUNT=3 | EXDATE;TZID=Asia/Tokyo:20260405T170000', FIRST_TWO],
    [';COUNT=3 | EXDATE:20260405T100000', FIRST_TWO],
    [';COUNT=3 | EXDATE:20260405T100000Z', ALL],
    [';COUNT=3 | STATUS:CANCELLED', ''],
  ])('10:00 in Berlin, weekly%s', async (rest, expected) => {
    expect(await startsOf([event(SUNDAYS + rest)])).toBe(expected)
  })

  // The last row depends on ISO weeks: 1 January 2021 is a Friday in week 53 of 2020. The next
  // year with a week 53 is 2026, and its Friday is 1 January 2027, still inside the window.
  test.each([
    ['DTSTART:19610512 | RRULE:FREQ=YEARLY', '05-12 00:00'],
    ['DTSTART:16040512 | RRULE:FREQ=YEARLY;BYMONTH=5;BYMONTHDAY=12', '05-12 00:00'],
    ['DTSTART:19411127 | RRULE:FREQ=YEARLY;BYMONTH=11;BYDAY=4TH', '11-26 00:00'],
    ['DTSTART:20010110 | RRULE:FREQ=YEARLY;BYMONTH=4,10', '04-10 00:00, 10-10 00:00'],
    ['DTSTART:20210101 | RRULE:FREQ=YEARLY;BYWEEKNO=53', '01-01 00:00'],
  ])('a day that returns every year shows, since whenever it does: %s', async (lines, expected) => {
    expect(await startsOf([event(lines)])).toBe(expected)
  })

  test('counts the first instance of a week that began in the old year', async () => {
    // Opens before DTSTART and closes long after the second instance, so one counted too early or
    // a third one would show up.
    const window = { windowStartUtc: '2020-12-01', windowEndUtc: '2040-01-01' }
    const series = event('DTSTART:20210101 | RRULE:FREQ=YEARLY;BYWEEKNO=52,53;COUNT=2')
    const { occurrences } = await expand([series], window)
    expect(occurrences.map(({ startUtc }) => startUtc.slice(0, 10))).toEqual([
      '2021-01-01',
      '2021-12-31',
    ])
  })

  test('a series in UTC expands with an UNTIL that lacks its Z', async () => {
    const series = event('DTSTART:20260310T100000Z | RRULE:FREQ=DAILY;UNTIL=20260311T100000')
    expect(await startsOf([series])).toBe('03-10 10:00, 03-11 10:00')
  })

  test('overrides move, retitle and cancel single instances', async () => {
    // The master stands second on purpose: overrides have to be found wherever they are in the
    // feed. A moved instance takes its id from its new start, 14:00 in Berlin or 12:00 UTC, not
    // from the RECURRENCE-ID that it replaces.
    const { occurrences } = await expand([
      event(`RECURRENCE-ID:20260329T080000Z | DTSTART;${BERLIN}:20260330T140000 | SUMMARY:Moved`),
      event(`${SUNDAYS};COUNT=3`),
      event(
        `RECURRENCE-ID;${BERLIN}:20260405T100000 | DTSTART:20260405T080000Z | STATUS:CANCELLED`,
      ),
    ])
    expect(occurrences).toMatchObject([
      { eventId: 'a:2026-03-22T09:00:00.000Z', title: 'Sync' },
      { eventId: 'a:2026-03-30T12:00:00.000Z', title: 'Moved' },
    ])
  })

  // Midnight in Berlin on 11 March is 23:00 UTC on the 10th. Matching by instant would miss the
  // 11th, so the date as written has to decide.
  test("an all-day series takes midnight in any zone as that day's instance", async () => {
    const starts = await startsOf([
      event(`DTSTART:20260310 | RRULE:FREQ=DAILY;COUNT=3 | EXDATE;${BERLIN}:20260311T000000`),
      event(`RECURRENCE-ID;${BERLIN}:20260312T000000 | DTSTART:20260320`),
    ])
    expect(starts).toBe('03-10 00:00, 03-20 00:00')
  })

  test('events without a master stand for themselves, unless they are cancelled', async () => {
    const { occurrences } = await expand([
      event('DTSTART:20260310T100000Z'),
      event('RECURRENCE-ID:20260311T090000Z | DTSTART:20260311T100000Z'),
      anEvent({ start: '2026-03-12', lines: ['STATUS:CANCELLED'] }),
    ])
    expect(occurrences.map(({ eventId }) => eventId)).toEqual(['a', 'a:2026-03-11T10:00:00.000Z'])
  })
})

describe('fields', () => {
  const start = '2026-03-10T10:00:00Z'

  test("maps the answers, the user's own among them", async () => {
    const invitation = anEvent({
      start,
      attendees: [
        { email: 'Me@example.com', name: 'Me', answer: 'DECLINED' },
        { email: 'hall@example.com', isRoom: true, answer: 'NEEDS-ACTION' },
      ],
      lines: ['STATUS:TENTATIVE', 'TRANSP:TRANSPARENT'],
    })
    const [inFeed] = (await expand([invitation])).occurrences
    const [inAccount] = (await expand([invitation], { selfEmail: 'me@EXAMPLE.com' })).occurrences

    expect(inFeed).toMatchObject({ status: 'tentative', showAs: 'free', isAllDay: false })
    expect(inAccount?.status).toBe('declined')
    expect(inAccount?.attendees).toEqual([
      { email: 'Me@example.com', name: 'Me', responseStatus: 'declined' },
      { email: 'hall@example.com', responseStatus: 'needsAction', kind: 'room' },
    ])
  })

  // Both rows carry the organizer's address in another letter case. Only the unanswered one is
  // turned into an acceptance; an explicit refusal stands.
  test('counts the organizer as coming, unless they say otherwise', async () => {
    const attendees = (['NEEDS-ACTION', 'DECLINED'] as const).map((answer) => ({
      email: 'Boss@example.com',
      answer,
    }))
    const invitation = anEvent({ start, attendees, lines: ['ORGANIZER:MAILTO:boss@example.com'] })
    const [occurrence] = (await expand([invitation])).occurrences
    const answers = occurrence?.attendees.map(({ responseStatus }) => responseStatus)
    expect(answers).toEqual(['accepted', 'declined'])
  })

  // The organizer is added only when they are the user, and in the spelling of the ORGANIZER line.
  // A feed without a known user gets nobody added.
  test('counts the user in who invites others to their own event', async () => {
    const lines = ['ORGANIZER:MAILTO:Me@example.com']
    const event = anEvent({ start, attendees: [{ email: 'anna@example.com' }], lines })
    const attendeesFor = async (selfEmail?: string) =>
      (await expand([event], { selfEmail })).occurrences[0]?.attendees.map(({ email }) => email)
    expect(await attendeesFor('me@example.com')).toEqual(['anna@example.com', 'Me@example.com'])
    expect(await attendeesFor('anna@example.com')).toEqual(['anna@example.com'])
    expect(await attendeesFor()).toEqual(['anna@example.com'])
  })

  // The host is compared in lower case but the link is returned as written. A link that cannot be
  // parsed is passed over and the search goes on. A known name in the path, before an @, or as
  // part of a longer host does not count.
  test.each([
    ['<https://US02.zoom.us/j/1?pwd=x>', 'https://US02.zoom.us/j/1?pwd=x'],
    ['https://[ https://example.com http://jitsi.example.org/a', 'http://jitsi.example.org/a'],
    ['https://example.com/zoom.us https://zoom.us.example.com https://notzoom.us', undefined],
    ['https://zoom.us@example.com https://myjitsi.example.com', undefined],
    [`https://zoom.us/${'j'.repeat(3000)}`, undefined],
  ])('finds a call by its host alone: %#', async (location, link) => {
    const { occurrences } = await expand([anEvent({ start, location })])
    expect(occurrences[0]?.conferenceUrl).toBe(link)
  })

  // The link stands after 6000 characters and the description is cut at 5000, so the search must
  // come first. A series id adds a colon and 24 characters of instant: 176 + 25 is 201, one more
  // than the 200 that the first event keeps whole, so its UID is replaced by 64 hex digits.
  test('cuts long texts after finding the link, and shortens an id that could not be linked', async () => {
    const long = 'я'.repeat(6000)
    const link = 'https://webinar.ru/1'
    const texts = { title: long, location: long, description: `${long} ${link}`, start }
    const { occurrences } = await expand([
      anEvent({ ...texts, uid: 'u'.repeat(200) }),
      anEvent({ ...texts, uid: 'u'.repeat(176), lines: ['RRULE:FREQ=DAILY;COUNT=1'] }),
    ])

    expect(occurrences).toMatchObject([
      { eventId: 'u'.repeat(200), conferenceUrl: link, description: long.slice(0, 5000) },
      { eventId: expect.stringMatching(/^[0-9a-f]{64}:2026-03-10T10:00:00.000Z$/) },
    ])
    calendarOccurrenceSchema.parse({ ...occurrences[1], connectionId: 'c', attendeeCount: 0 })
  })
})

describe('hostile calendars', () => {
  const single = anEvent({ uid: 'single', start: '2026-03-10' })
  const daily = (uid: number | string) =>
    anEvent({ uid: `${uid}`, start: '2026-03-01T10:00:00Z', lines: ['RRULE:FREQ=DAILY'] })

  // A later line replaces an earlier one of the same name, which lets a case override the valid
  // DTSTART put before it. The row with two rules has no bar between them, so it stays a single
  // malformed value.
  test.each([
    'RRULE:FREQ=HOURLY',
    'RRULE:COUNT=3',
    'RRULE:FREQ=DAILY;INTERVAL=1.5',
    'RRULE:FREQ=DAILY;COUNT=-1',
    'RRULE:FREQ=WEEKLY;BYDAY=XX',
    'RRULE:FREQ=DAILY;COUNT=1;BYHOUR=1,2,3,4,5;BYMINUTE=1,2,3,4,5',
    'RRULE:FREQ=DAILY RRULE:FREQ=SECONDLY;COUNT=9',
    'RRULE:FREQ=WEEKLY | DTSTART:20150310',
    'RRULE:FREQ=WEEKLY;COUNT=99999 | DTSTART:20150310',
    'DTSTART;TZID=Mars/Olympus:20260310T100000',
    'DTSTART:20260230T100000Z',
    'DTSTART:20260310T250000Z | RRULE:FREQ=DAILY',
    'DTEND:tomorrow',
  ])('skips an event with %s, says so and goes on', async (lines) => {
    expect(await expand([event(`DTSTART:20260310T100000Z | ${lines}`), single])).toMatchObject({
      occurrences: [{ eventId: 'single' }],
      truncated: true,
    })
  })

  // The flag stays false by several routes. A single event of 2019 is dropped by its digits before
  // its zone or date is read. Five hourly instances from 2015 are tried again as five daily ones,
  // and even those end years before the window.
  test.each([
    'DTSTART;TZID=Mars/Olympus:20190310T100000',
    'DTSTART:20190230T100000Z',
    'DTSTART:20150310 | RRULE:FREQ=DAILY;UNTIL=20150401',
    'DTSTART:20150310 | RRULE:FREQ=WEEKLY;BYDAY=TU;COUNT=10',
    'DTSTART:20050310 | RRULE:FREQ=DAILY;COUNT=5000',
    'DTSTART;TZID=Mars/Olympus:20150310T100000 | RRULE:FREQ=WEEKLY;COUNT=10',
    'DTSTART:20150310T100000Z | RRULE:FREQ=HOURLY;UNTIL=20150311T100000Z',
    'DTSTART:20150310T100000Z | RRULE:FREQ=HOURLY;COUNT=5',
  ])('takes an event that is long over for no loss: %s', async (lines) => {
    expect(await expand([event(lines), single])).toMatchObject({
      occurrences: [{ eventId: 'single' }],
      truncated: false,
    })
  })

  // Of the three exclusions one is malformed and one names 31 February, yet the third still
  // removes 29 March.
  test('a bad override or exclusion costs itself alone', async () => {
    const { occurrences, truncated } = await expand([
      event(
        `DTSTART;${BERLIN}:20260322T100000 | RRULE:FREQ=WEEKLY;COUNT=3 | EXDATE:2026,20260231T100000,20260329T100000`,
      ),
      event('RECURRENCE-ID;TZID=Mars/Olympus:20190310T100000 | DTSTART:20190310T100000Z'),
    ])
    expect(occurrences.map(({ startUtc }) => short(startUtc))).toEqual([
      '03-22 09:00',
      '04-05 08:00',
    ])
    expect(truncated).toBe(false)
  })

  // 25 series of 1000 instances with 5000 characters each would come to 125 million, past the cap
  // of 50 million. The limit below is slightly higher because the cap does not count the commas
  // and brackets of the whole array.
  test('no texts or attendees, however often they are repeated, fill the disk', async () => {
    const bulky = (uid: number) =>
      anEvent({
        uid: `${uid}`,
        start: '2026-03-01T10:00:00Z',
        description: 'я'.repeat(5000),
        lines: ['RRULE:FREQ=DAILY;COUNT=1000'],
      })
    const { occurrences, truncated } = await expand(upTo(25).map(bulky), {
      windowEndUtc: '2033-01-01',
    })
    expect(JSON.stringify(occurrences).length).toBeLessThan(51_000_000)
    expect(truncated).toBe(true)
  })

  const crowd = upTo(500).map((index) => ({ email: `${index}@example.com`, name: 'n'.repeat(300) }))

  // The longer window has about 2500 days, enough for a daily series to pass 2000, and 26 such
  // series would give 52,000. The crowd is stopped by the cap on characters: one copy takes
  // roughly 183,000, so 273 fit.
  test.each([
    ['instances of a series', [daily(1)], 2000],
    ['occurrences', upTo(26).map(daily), 50_000],
    ['events', upTo(20_001).map((uid) => anEvent({ uid: `${uid}`, start: '2026-03-10' })), 20_000],
    [
      'copies of the attendees',
      [anEvent({ start: '2026-03-10', attendees: crowd, lines: ['RRULE:FREQ=DAILY;COUNT=999'] })],
      273,
    ],
  ])('caps the %s', async (_, events, cap) => {
    const { occurrences, truncated } = await expand(events, { windowEndUtc: '2033-01-01' })
    expect([occurrences.length, truncated]).toEqual([cap, true])
  })

  test('lets other work run between series, and skips those not reached in 10 s', async () => {
    const now = vi.fn(() => 0)
    // Must start before the setImmediate below. The expansion then queues its own turn first and
    // handles the early series at time 0; the clock jumps afterwards, so the late one meets the
    // deadline. The single event has no rule and is listed regardless of the time.
    const expanding = expand([daily('early'), daily('late'), single], { now })
    setImmediate(() => now.mockReturnValue(10_000))

    const { occurrences, truncated } = await expanding
    const uids = new Set(occurrences.map(({ eventId }) => eventId.split(':')[0]))
    expect([...uids, truncated]).toEqual(['early', 'single', true])
  })

  test('no damage to a calendar makes reading it fail', async () => {
    const calendar = icsText([
      event(`DTSTART;${BERLIN}:20260322T100000 | DURATION:PT30M | EXDATE:20260329T080000Z`).replace(
        'END:',
        'RRULE:FREQ=MONTHLY;INTERVAL=2;BYDAY=-1SU;UNTIL=20261231T000000Z\r\nEND:',
      ),
      event(`RECURRENCE-ID:20260531T080000Z | DTSTART:20260601 | DTEND:20260603`),
      anEvent({ start: '2026-04-01T10:00:00Z', attendees: [{ email: 'a@b.c', name: 'A' }] }),
    ])
    // Mixes arbitrary characters with short runs of those that carry meaning in iCalendar, since
    // random text alone would seldom form a nearly valid date or parameter.
    const noise = fc.oneof(
      fc.string({ unit: 'binary' }),
      fc.stringMatching(/^[-\d:;,="\\ZT\n ]{0,9}$/),
    )
    const position = fc.integer({ min: 0, max: calendar.length })
    const edits = fc.array(fc.tuple(position, fc.nat(6), noise), { maxLength: 6 })

    const property = fc.asyncProperty(edits, fc.nat(calendar.length), async (changes, cut) => {
      // Edits apply one after another, so a position refers to the text as already changed. One
      // past the end simply appends.
      const damaged = changes.reduce(
        (text, [at, length, insert]) => text.slice(0, at) + insert + text.slice(at + length),
        calendar,
      )
      const { occurrences } = await expand([damaged, damaged.slice(0, cut)])
      // An ISO instant has 24 characters for the years 0 to 9999 and 27 beyond them, so a length
      // of 48 shows that both ends are present and in the ordinary range.
      for (const { startUtc, endUtc } of occurrences) expect(startUtc + endUtc).toHaveLength(48)
    })
    await fc.assert(property, { numRuns: 500 })
  })
})
