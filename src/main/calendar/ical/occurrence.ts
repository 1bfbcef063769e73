import { hash } from 'node:crypto'
import {
  CALENDAR_EVENT_DESCRIPTION_MAX,
  CALENDAR_EVENT_ID_MAX,
  CALENDAR_EVENT_LOCATION_MAX,
  CALENDAR_EVENT_TITLE_MAX,
  type CalendarOccurrence,
  type CalendarOccurrenceAttendee,
  cutText,
} from '@kelo/validation'
import { extractConferenceUrl } from './conferenceUrl.ts'
import type { RawAttendee, RawVEvent } from './parse.ts'
import type { Instance } from './series.ts'

/** One turn of an event as a source reports it, before it belongs to a connection's cache. */
export type Occurrence = Omit<CalendarOccurrence, 'connectionId' | 'attendeeCount'>

type Fields = Omit<Occurrence, 'eventId' | 'startUtc' | 'endUtc'>

/** The cache compares instants as texts, which needs every year to have four digits. */
const LAST_INSTANT = Date.parse('9999-12-31T23:59:59.999Z')

const RESPONSES = new Map<string | undefined, CalendarOccurrenceAttendee['responseStatus']>([
  ['ACCEPTED', 'accepted'],
  ['TENTATIVE', 'tentative'],
  ['DECLINED', 'declined'],
])

/** The occurrences of the instances of one UID. Those of one VEVENT share its texts and attendees. */
export function toOccurrences(
  uid: string,
  instances: Instance[],
  selfEmail?: string,
): Occurrence[] {
  const shortUid = hash('sha256', uid)
  const fieldsByEvent = new Map<RawVEvent, Fields>()

  return instances.map(({ event, start, end }) => {
    const fields = fieldsByEvent.get(event) ?? baseOccurrenceFields(event, selfEmail)
    fieldsByEvent.set(event, fields)

    const startUtc = new Date(start).toISOString()
    const suffix = event.rrule || event.recurrenceId ? `:${startUtc}` : ''
    const fits = uid.length + suffix.length <= CALENDAR_EVENT_ID_MAX
    return {
      ...fields,
      eventId: (fits ? uid : shortUid) + suffix,
      startUtc,
      endUtc: new Date(Math.min(end, LAST_INSTANT)).toISOString(),
    }
  })
}

function baseOccurrenceFields(event: RawVEvent, selfEmail?: string): Fields {
  const { location, description, organizer } = event
  const attendees = event.attendees.map((attendee) => toAttendee(attendee, organizer))
  const ownAddress = selfEmail?.toLowerCase()
  const self = attendees.find(({ email }) => email.toLowerCase() === ownAddress)
  // Some servers list only those who were invited.
  if (organizer && organizer.toLowerCase() === ownAddress && !self && attendees.length > 0) {
    attendees.push({ email: organizer, responseStatus: 'accepted' })
  }
  const eventStatus = event.status === 'TENTATIVE' ? 'tentative' : 'confirmed'

  return {
    title: cutText(event.summary, CALENDAR_EVENT_TITLE_MAX),
    isAllDay: event.dtstart.isDate,
    status: self?.responseStatus === 'declined' ? 'declined' : eventStatus,
    showAs: event.transp === 'TRANSPARENT' ? 'free' : 'busy',
    conferenceUrl: extractConferenceUrl(event),
    location: location && cutText(location, CALENDAR_EVENT_LOCATION_MAX),
    description: description && cutText(description, CALENDAR_EVENT_DESCRIPTION_MAX),
    attendees,
  }
}

function toAttendee(
  { name, email, partstat, isRoom }: RawAttendee,
  organizer?: string,
): CalendarOccurrenceAttendee {
  // Nobody asks the organizer for an answer.
  const withoutAnswer =
    email.toLowerCase() === organizer?.toLowerCase() ? 'accepted' : 'needsAction'
  const responseStatus = RESPONSES.get(partstat?.toUpperCase()) ?? withoutAnswer
  return { name, email, responseStatus, ...(isRoom && { kind: 'room' }) }
}
