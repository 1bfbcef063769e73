import {
  CALENDAR_EVENT_MISSING,
  CALENDAR_EVENT_TAKEN,
  MEETING_NOT_FOUND,
  MEETING_NOT_NOTE,
} from '@kelo/validation'

// Only a message reaches the page, so each message is a bare code that the page has a text for.

/** The event is not, or no longer, in the cache of a connected calendar. */
export class CalendarEventMissingError extends Error {
  override name = 'CalendarEventMissingError'
  override message = CALENDAR_EVENT_MISSING
}

/** Another meeting or note is already linked to the event. */
export class CalendarEventTakenError extends Error {
  override name = 'CalendarEventTakenError'
  override message = CALENDAR_EVENT_TAKEN
}

export class MeetingNotFoundError extends Error {
  override name = 'MeetingNotFoundError'
  override message = MEETING_NOT_FOUND
}

/** Something that only a note allows was asked of a recording. */
export class MeetingNotNoteError extends Error {
  override name = 'MeetingNotNoteError'
  override message = MEETING_NOT_NOTE
}
