import { randomUUID } from 'node:crypto'
import { toIcsUtc } from '../../../src/main/calendar/ical/rule.ts'
import { MINUTE_MS } from '../../../src/shared/time.ts'

export interface TestAttendee {
  email: string
  name?: string
  answer?: 'ACCEPTED' | 'TENTATIVE' | 'DECLINED' | 'NEEDS-ACTION'
  isRoom?: boolean
}

export interface TestEvent {
  /** Also the `eventId`, unless the event repeats. */
  uid?: string
  title?: string
  /** An instant, or "YYYY-MM-DD" for an all-day event. */
  start: Date | number | string
  minutes?: number
  location?: string
  description?: string
  attendees?: TestAttendee[]
  /** Further content lines, such as "RRULE:FREQ=DAILY" or "TRANSP:TRANSPARENT". */
  lines?: string[]
}

const escaped = (text: string) => text.replace(/[\\;,]/g, '\\$&').replaceAll('\n', '\\n')

/** A VEVENT block of exactly these content lines. */
export function vevent(...lines: string[]): string {
  return ['BEGIN:VEVENT', ...lines, 'END:VEVENT'].join('\r\n')
}

/** A VEVENT block; by default a meeting of an hour. */
export function anEvent(event: TestEvent): string {
  const { uid = randomUUID(), title = 'Планёрка', location, description } = event
  return vevent(
    `UID:${uid}`,
    `SUMMARY:${escaped(title)}`,
    ...timeLines(event),
    ...(location ? [`LOCATION:${escaped(location)}`] : []),
    ...(description ? [`DESCRIPTION:${escaped(description)}`] : []),
    ...(event.attendees ?? []).map(attendeeLine),
    ...(event.lines ?? []),
  )
}

/** What a calendar with times in Berlin has to carry; some servers refuse it without. */
export const BERLIN_ZONE = [
  'BEGIN:VTIMEZONE',
  'TZID:Europe/Berlin',
  'BEGIN:STANDARD',
  'DTSTART:19961027T030000',
  'RRULE:FREQ=YEARLY;BYMONTH=10;BYDAY=-1SU',
  'TZOFFSETFROM:+0200',
  'TZOFFSETTO:+0100',
  'END:STANDARD',
  'BEGIN:DAYLIGHT',
  'DTSTART:19960331T020000',
  'RRULE:FREQ=YEARLY;BYMONTH=3;BYDAY=-1SU',
  'TZOFFSETFROM:+0100',
  'TZOFFSETTO:+0200',
  'END:DAYLIGHT',
  'END:VTIMEZONE',
].join('\r\n')

export function icsText(events: string[]): string {
  const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Kelo//Tests//EN']
  return [...head, ...events, 'END:VCALENDAR', ''].join('\r\n')
}

function timeLines({ start, minutes = 60 }: TestEvent): string[] {
  if (typeof start === 'string' && !start.includes('T')) {
    return [`DTSTART;VALUE=DATE:${start.replaceAll('-', '')}`]
  }
  const startMs = new Date(start).getTime()
  return [`DTSTART:${toIcsUtc(startMs)}`, `DTEND:${toIcsUtc(startMs + minutes * MINUTE_MS)}`]
}

function attendeeLine({ email, name, answer = 'ACCEPTED', isRoom }: TestAttendee): string {
  const parameters = [name && `;CN="${name}"`, `;PARTSTAT=${answer}`, isRoom && ';CUTYPE=ROOM']
  return `ATTENDEE${parameters.filter(Boolean).join('')}:mailto:${email}`
}
