import { cutText } from '@kelo/validation'
import { type Property, parsePropertyLine, unfoldLines, unquote } from './contentLines.ts'
import { toMultiLine, toSingleLine, unescapeIcsText, unescapeIcsTextLenient } from './text.ts'
import { type IcsDateValue, parseIcsDateToken, parseIcsDuration } from './values.ts'

const MAX_ATTENDEES_PER_EVENT = 500
const MAX_ATTENDEE_FIELD_LEN = 320
const MAX_PARTSTAT_LEN = 32

export interface RawAttendee {
  /** Whatever followed "mailto:"; not necessarily an e-mail address. */
  email: string
  name?: string
  partstat?: string
  isRoom?: true
}

/** One VEVENT as it was written: nothing is expanded and no time is converted. */
export interface RawVEvent {
  uid: string
  summary: string
  dtstart: IcsDateValue
  dtend?: IcsDateValue
  durationMs?: number
  rrule?: string
  exdates: IcsDateValue[]
  /** Present on an event that overrides one instance of a series. */
  recurrenceId?: IcsDateValue
  location?: string
  description?: string
  status?: string
  transp?: string
  /** An address, as an attendee's. */
  organizer?: string
  attendees: RawAttendee[]
}

type Draft = Partial<RawVEvent> & Pick<RawVEvent, 'exdates' | 'attendees'>

/** The complete events of an iCalendar text (RFC 5545). What cannot be read is left out. */
export function parseICalendarText(text: string): RawVEvent[] {
  const events: RawVEvent[] = []
  let draft: Draft | undefined
  // An alarm inside an event has a summary, a description and attendees of its own.
  let nesting = 0

  for (const line of unfoldLines(text)) {
    if (line === 'BEGIN:VEVENT') {
      draft = { exdates: [], attendees: [] }
      nesting = 0
    } else if (line === 'END:VEVENT') {
      if (draft && isComplete(draft)) events.push(draft)
      draft = undefined
    } else if (draft) {
      const property = parsePropertyLine(line)
      if (property?.name === 'BEGIN') nesting += 1
      else if (property?.name === 'END') nesting = Math.max(nesting - 1, 0)
      else if (property && nesting === 0) readProperty(draft, property)
    }
  }
  return events
}

function isComplete(draft: Draft): draft is RawVEvent {
  return Boolean(draft.uid) && draft.dtstart !== undefined && draft.summary !== undefined
}

function readProperty(event: Draft, property: Property): void {
  const { name, parameters, value } = property
  switch (name) {
    case 'UID':
      event.uid = value
      break
    case 'SUMMARY':
      event.summary = toSingleLine(unescapeIcsTextLenient(value))
      break
    case 'LOCATION':
      event.location = toSingleLine(unescapeIcsTextLenient(value))
      break
    case 'DESCRIPTION':
      event.description = toMultiLine(unescapeIcsTextLenient(value))
      break
    case 'DTSTART':
      event.dtstart = parseIcsDateToken(value, parameters)
      break
    case 'DTEND':
      event.dtend = parseIcsDateToken(value, parameters)
      break
    case 'DURATION':
      event.durationMs = parseIcsDuration(value)
      break
    case 'RRULE':
      event.rrule = value
      break
    case 'RECURRENCE-ID':
      event.recurrenceId = parseIcsDateToken(value, parameters)
      break
    case 'EXDATE':
      addExclusions(event.exdates, property)
      break
    case 'STATUS':
      event.status = value
      break
    case 'TRANSP':
      event.transp = value
      break
    case 'ORGANIZER':
      event.organizer = addressOf(property)
      break
    case 'ATTENDEE':
      if (event.attendees.length < MAX_ATTENDEES_PER_EVENT) event.attendees.push(attendee(property))
      break
  }
}

function addExclusions(exdates: IcsDateValue[], { parameters, value }: Property): void {
  for (const token of value.split(',')) {
    // Millions of pieces that name no day fit on a line.
    if (token.length >= 'YYYYMMDD'.length) exdates.push(parseIcsDateToken(token, parameters))
  }
}

/** Some servers name a person by their account there, and give the mail address beside it. */
function addressOf({ parameters, value }: Property): string {
  const address = /^mailto:/i.test(value) ? undefined : parameters.get('EMAIL')
  return cutText(
    address ? unquote(address) : value.replace(/^mailto:/i, ''),
    MAX_ATTENDEE_FIELD_LEN,
  )
}

function attendee(property: Property): RawAttendee {
  const { parameters } = property
  const name = toSingleLine(unescapeIcsText(unquote(parameters.get('CN') ?? '')))
  const userType = parameters.get('CUTYPE')?.replaceAll('"', '').toUpperCase()
  return {
    email: addressOf(property),
    name: cutText(name, MAX_ATTENDEE_FIELD_LEN) || undefined,
    partstat: parameters.get('PARTSTAT')?.slice(0, MAX_PARTSTAT_LEN),
    ...((userType === 'ROOM' || userType === 'RESOURCE') && { isRoom: true }),
  }
}
