import type {
  CalendarEventRefInput,
  CalendarOccurrence,
  CalendarOccurrenceAttendee,
} from '@kelo/validation'
import { jsonParse } from '../../shared/json.ts'
import { type Connection, transact } from '../store/database/sqlite.ts'
import type { LinkedEvent } from '../store/operations/annotations.ts'
import { isExpected, validAttendees } from './attendees.ts'
import { CalendarEventMissingError, CalendarEventTakenError } from './errors.ts'
import type { Span } from './ical/eventTimes.ts'
import type { TimeWindow } from './ical/expand.ts'
import type { Occurrence } from './ical/occurrence.ts'
import { AHEAD_MS, findOverlap } from './matching.ts'
import { findUser, type OwnAddressesIn } from './ownAnswer.ts'

type Nullable = 'conferenceUrl' | 'location' | 'description'
type EventRow = Omit<CalendarOccurrence, Nullable | 'isAllDay' | 'attendees' | 'attendeeCount'> &
  Record<Nullable, string | null> & { isAllDay: number; attendeesJson: string }

// The plus keeps SQLite from reading by connection, in place of the index over the times.
const CONNECTED_EVENTS = `
  SELECT connection_id AS connectionId, event_id AS eventId, title, start_utc AS startUtc,
    end_utc AS endUtc, is_all_day AS isAllDay, status, show_as AS showAs,
    conference_url AS conferenceUrl, location, description, attendees_json AS attendeesJson
  FROM calendar_events
  WHERE +connection_id IN (SELECT connection_id FROM calendar_connections)`

const IN_WINDOW = 'start_utc < @windowEndUtc AND end_utc > @windowStartUtc'

/** Instants are compared as texts, which holds only while all are written in this one form. */
export function toWindow({ start, end }: Span): TimeWindow {
  return {
    windowStartUtc: new Date(start).toISOString(),
    windowEndUtc: new Date(end).toISOString(),
  }
}

/** An event that a meeting was linked to before its calendar was removed and added again. */
interface FoundEvent extends LinkedEvent {
  meetingId: string
  manual: number
}

export type EventCache = ReturnType<typeof createEventCache>

/**
 * The cached events of the connected calendars. Nothing here waits for a server. `ownIn` is needed
 * only to find the event of a time.
 */
export function createEventCache(
  db: Connection,
  ownIn: OwnAddressesIn = () => ({ sure: new Set() }),
) {
  // The calendar that was connected first is the user's own more often than a later one.
  const selectInWindow = db.prepare<[TimeWindow], EventRow>(
    `${CONNECTED_EVENTS} AND ${IN_WINDOW} ORDER BY start_utc,
       (SELECT created_at FROM calendar_connections AS calendar
        WHERE calendar.connection_id = calendar_events.connection_id),
       length(attendees_json) DESC, event_id`,
  )
  const selectOne = db.prepare<[string, string], EventRow>(
    `${CONNECTED_EVENTS} AND connection_id = ? AND event_id = ?`,
  )
  const deleteInWindow = db.prepare(
    `DELETE FROM calendar_events WHERE connection_id = @connectionId AND ${IN_WINDOW}`,
  )
  const upsert = db.prepare(
    `INSERT OR REPLACE INTO calendar_events
       (connection_id, event_id, title, start_utc, end_utc, is_all_day, status, show_as,
        conference_url, location, description, attendees_json)
     VALUES (@connectionId, @eventId, @title, @startUtc, @endUtc, @isAllDay, @status, @showAs,
        @conferenceUrl, @location, @description, @attendeesJson)`,
  )
  const selectHolder = db
    .prepare<[string, string, string], string>(
      `SELECT id FROM meetings
       WHERE calendar_connection_id = ? AND calendar_event_id = ? AND id <> ?`,
    )
    .pluck()
  const selectLinkedAttendees = db
    .prepare<[string], string>(
      `SELECT attendees_json FROM meetings
       JOIN calendar_events ON connection_id = calendar_connection_id AND event_id = calendar_event_id
       WHERE id = ?`,
    )
    .pluck()

  const selectAttendeesLike = db
    .prepare<[string, string], string>(
      `SELECT attendees_json FROM calendar_events
       WHERE attendees_json LIKE ? AND attendees_json LIKE ?`,
    )
    .pluck()

  const selectCalendars = db
    .prepare<[], string>('SELECT connection_id FROM calendar_connections')
    .pluck()

  const selectHolding = db
    .prepare<[string], string>(
      `SELECT connection_id FROM calendar_connections JOIN calendar_events USING (connection_id)
       WHERE event_id = (SELECT calendar_event_id FROM meetings WHERE id = ?)`,
    )
    .pluck()

  const selectLost = db.prepare<[string], { eventId: string; startUtc: string }>(
    `SELECT calendar_event_id AS eventId, planned_start_utc AS startUtc FROM meetings
     WHERE planned_start_utc < ?
       AND calendar_connection_id NOT IN (SELECT connection_id FROM calendar_connections)
     ORDER BY planned_start_utc`,
  )
  // An event's id is made from its UID, so it is the same in every connection.
  const selectFound = db.prepare<[], FoundEvent>(
    `SELECT id AS meetingId, calendar_link_manual AS manual, connection_id AS connectionId,
       event_id AS eventId, calendar_events.title, start_utc AS startUtc, end_utc AS endUtc
     FROM meetings JOIN calendar_events
       ON event_id = calendar_event_id AND start_utc = planned_start_utc
     WHERE calendar_connection_id NOT IN (SELECT connection_id FROM calendar_connections)
       AND connection_id IN (SELECT connection_id FROM calendar_connections)`,
  )

  /** In the order of their starts. One that only touches the span's edge is left out. */
  const readEventsInWindow = (span: Span) => selectInWindow.all(toWindow(span)).map(fromRow)

  /** Whether both addresses were ever invited to the same event. */
  function haveMet(one: string, other: string): boolean {
    // It spares reading most of the lists, and finds similar addresses as well.
    const pattern = (address: string) => `%${address.replace('@', '%@')}"%`
    return selectAttendeesLike.all(pattern(one), pattern(other)).some((stored) => {
      const invited = validAttendees(jsonParse(stored))
      return [one, other].every((each) => findUser(invited, { sure: new Set([each]) }).isNamed)
    })
  }

  /**
   * Whether its owner is somebody else, who was once invited beside the user. An owner at another domain
   * is rather the user, by a second address.
   */
  function isColleagues(connectionId: string): boolean {
    const { sure, owner } = ownIn(connectionId)
    if (!owner || sure.has(owner)) return false
    const [, domain] = owner.split('@')
    return [...sure].some((own) => own.split('@')[1] === domain && haveMet(own, owner))
  }

  /** From a colleague's calendar, only what names the user is theirs, unless there are no others. */
  function findEvent(span: Span, near = span) {
    const calendars = selectCalendars.all()
    const others = calendars.filter((id) => !isColleagues(id))
    const own = others.length > 0 ? others : calendars
    const mayBeTheUsers = ({ connectionId, attendees }: CalendarOccurrence) =>
      own.includes(connectionId) || findUser(attendees, ownIn(connectionId)).isNamed
    return findOverlap(span, readEventsInWindow(near).filter(mayBeTheUsers), ownIn)
  }

  function readCachedEvent({ connectionId, eventId }: CalendarEventRefInput) {
    const row = selectOne.get(connectionId, eventId)
    return row ? fromRow(row) : null
  }

  /** The other meeting or note that holds the event, cached or not. An event gets only one. */
  const meetingLinkedToEvent = (event: CalendarEventRefInput, exceptMeetingId = '') =>
    selectHolder.get(event.connectionId, event.eventId, exceptMeetingId)

  return {
    readEventsInWindow,
    meetingLinkedToEvent,

    /** The event that the user has picked for a meeting or note. */
    pickedEvent(ref: CalendarEventRefInput, meetingId?: string): CalendarOccurrence {
      const event = readCachedEvent(ref)
      if (!event) throw new CalendarEventMissingError()
      if (meetingLinkedToEvent(ref, meetingId)) throw new CalendarEventTakenError()
      return event
    },

    /** The timed events of a "YYYY-MM-DD" day in this machine's zone. */
    listEventsForDay(dateIso: string): CalendarOccurrence[] {
      const [year = 0, month = 1, day = 1] = dateIso.split('-').map(Number)
      const start = new Date(year, month - 1, day).getTime()
      const end = new Date(year, month - 1, day + 1).getTime()
      return readEventsInWindow({ start, end }).filter((event) => !event.isAllDay)
    },

    findOverlapAtInstant(instantUtc: string): CalendarOccurrence | null {
      const start = Date.parse(instantUtc)
      return findEvent({ start, end: start }, { start, end: start + AHEAD_MS })
    },

    findOverlapInInterval: (span: Span) => findEvent(span),

    /** What meetings from before this instant are linked to in calendars that are gone, oldest first. */
    listLostLinks: (beforeUtc: string) => selectLost.all(beforeUtc),

    /** The events of meetings whose calendar is gone, in the calendars that there are. */
    findLostEvents: () => selectFound.all(),

    /** The well-formed attendees of a meeting's event. Undefined without a link, or once it is gone. */
    linkedEventAttendees(meetingId: string): CalendarOccurrenceAttendee[] | undefined {
      const stored = selectLinkedAttendees.get(meetingId)
      return stored === undefined ? undefined : validAttendees(jsonParse(stored))
    },

    /** The connected calendars that hold the meeting's event. */
    calendarsWithEventOf: (meetingId: string) => selectHolding.all(meetingId),

    /** Events wholly outside the window stay, so that older meetings keep their attendees. */
    replaceWindow(connectionId: string, window: TimeWindow, occurrences: Occurrence[]): void {
      transact(db, () => {
        deleteInWindow.run({ connectionId, ...window })
        for (const occurrence of occurrences) upsert.run(toRow(connectionId, occurrence))
      })
    },
  }
}

function toRow(connectionId: string, { attendees, ...event }: Occurrence): EventRow {
  return {
    ...event,
    connectionId,
    isAllDay: event.isAllDay ? 1 : 0,
    conferenceUrl: event.conferenceUrl ?? null,
    location: event.location ?? null,
    description: event.description ?? null,
    attendeesJson: JSON.stringify(attendees),
  }
}

function fromRow(row: EventRow): CalendarOccurrence {
  const { conferenceUrl, location, description, attendeesJson, ...event } = row
  const stored = jsonParse(attendeesJson)
  const attendees: CalendarOccurrenceAttendee[] = Array.isArray(stored) ? stored : []
  return {
    ...event,
    isAllDay: event.isAllDay === 1,
    ...(conferenceUrl !== null && { conferenceUrl }),
    ...(location !== null && { location }),
    ...(description !== null && { description }),
    attendees,
    attendeeCount: attendees.filter(isExpected).length,
  }
}
