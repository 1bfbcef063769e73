/*
 * Feeds short iCalendar texts to parseICalendarText and checks the events that come back. A helper
 * appends lines to one minimal valid event, so each case shows what its own lines change. The
 * later tests cover the limits on attendees, components nested in an event, and incomplete events.
 */
import { expect, test } from 'vitest'
import { icsText, vevent } from '../../../../test/support/calendar/events.ts'
import { parseICalendarText } from './parse.ts'

const REQUIRED = ['UID:a', 'SUMMARY:Sync', 'DTSTART:20260310T100000Z']
/**
 * The extra lines follow the required ones and the last value wins, so a second SUMMARY replaces
 * Sync. A bare SUMMARY without a colon leaves it in place.
 */
const parsed = (...lines: string[]) =>
  parseICalendarText(icsText([vevent(...REQUIRED, ...lines)]))[0]

test.each([
  ['SUMMARY:1:1 with lead', { summary: '1:1 with lead' }],
  ['summary:a\\, b\\; c\\\\', { summary: 'a, b; c\\' }],
  ['SUMMARY: Sync\\\\n---\\n\tx:  y\u2028', { summary: 'Sync --- x: y' }],
  ['SUMMARY:', { summary: '' }],
  ['SUMMARY', { summary: 'Sync' }],
  ['LOCATION:C:\\Share\\Rooms', { location: 'C:\\Share\\Rooms' }],
  ['DESCRIPTION:wrap\r\n ped \r\n\r\n\ttwice', { description: 'wrapped twice' }],
  ['DESCRIPTION:a\\nb\u0007\tc\\N\\\\x\\n', { description: 'a\nbc\n\\x' }],
  ['DESCRIPTION:😀\ra\u0085\u2029b\\', { description: '😀\nab\\' }],
  ['EXDATE:20260311,1,2,3', { exdates: [{ day: 11 }] }],
  ['DESCRIPTION:a\\\\nb\\\\, c', { description: 'a\nb, c' }],
  ['DESCRIPTION;ALTREP="https://example.com/a;b":text', { description: 'text' }],
  ['DTEND;VALUE=DATE:20260311', { dtend: { year: 2026, month: 3, day: 11, isDate: true } }],
  ['DTEND;tzid="A: B":20260310T113005', { dtend: { minute: 30, second: 5, tzid: '"A: B"' } }],
  ['DURATION:P1W1DT1H1M1S', { durationMs: (8 * 86_400 + 3661) * 1000 }],
  ['DURATION:soon', { durationMs: undefined }],
  [
    'EXDATE;TZID=X:20260311T100000,20260312T100000,\r\nEXDATE:20260313',
    {
      exdates: [
        { day: 11, tzid: 'X' },
        { day: 12, tzid: 'X' },
        { day: 13, isDate: true },
      ],
    },
  ],
])('reads %j', (line, expected) => {
  expect(parsed(line)).toMatchObject(expected)
})

test('reads attendees, up to 500 and with bounded fields', () => {
  // Of 604 attendees 500 are kept. The address of 400 letters is cut to 320, and an empty quoted
  // CN leaves no name.
  const attendees = parsed(
    'ATTENDEE;CN="Ops: on call; nights";PARTSTAT=ACCEPTED:MAILTO:ops@example.com',
    'ATTENDEE;CN=Ivanova\\, Anna:mailto:anna@example.com',
    'ATTENDEE;EMAIL="vera@example.com";PARTSTAT=ACCEPTED:/a1b2/principal/',
    'ATTENDEE;CN=6" screen;CUTYPE=resource:urn:screen',
    ...Array(600).fill(`ATTENDEE;CN="";CUTYPE="ROOM":mailto:${'r'.repeat(400)}`),
  )?.attendees

  expect(attendees).toHaveLength(500)
  expect(attendees?.slice(0, 5)).toEqual([
    { email: 'ops@example.com', name: 'Ops: on call; nights', partstat: 'ACCEPTED' },
    { email: 'anna@example.com', name: 'Ivanova, Anna' },
    { email: 'vera@example.com', partstat: 'ACCEPTED' },
    { email: 'urn:screen', name: '6" screen', isRoom: true },
    { email: 'r'.repeat(320), isRoom: true },
  ])
})

test("keeps an alarm's properties out of its event", () => {
  // END:X only brings the nesting from 2 down to 1, so the ATTENDEE after it is still the alarm's.
  // LOCATION comes at depth 0 and is read.
  const alarm = ['BEGIN:VALARM', 'SUMMARY:Ring', 'BEGIN:X', 'END:X', 'ATTENDEE:a', 'END:VALARM']
  expect(parsed(...alarm, 'LOCATION:Hall')).toMatchObject({
    summary: 'Sync',
    attendees: [],
    location: 'Hall',
  })
})

test('drops an event that lacks its id, title, start or closing line', () => {
  const incomplete = REQUIRED.map((_, missing) => vevent(...REQUIRED.toSpliced(missing, 1)))
  const unclosed = ['BEGIN:VEVENT', ...REQUIRED].join('\n')
  // The first unclosed event is discarded when the next BEGIN:VEVENT starts a new draft, the last
  // because the text ends. The second UID tells the whole event from the others.
  const text = [...incomplete, unclosed, vevent(...REQUIRED, 'UID:whole'), unclosed].join('\n')
  expect(parseICalendarText(text).map(({ uid }) => uid)).toEqual(['whole'])
})
