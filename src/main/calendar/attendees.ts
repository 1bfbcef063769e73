import { type CalendarOccurrenceAttendee, calendarOccurrenceAttendeeSchema } from '@kelo/validation'

const MAX_NAME_SUGGESTIONS = 50

/** A person, as opposed to a room, who has not declined. */
export function isExpected({ kind, responseStatus }: CalendarOccurrenceAttendee): boolean {
  return kind !== 'room' && responseStatus !== 'declined'
}

/** The well-formed entries of a cached list, which holds whatever the calendar's server sent. */
export function validAttendees(cached: unknown): CalendarOccurrenceAttendee[] {
  if (!Array.isArray(cached)) return []
  return cached.flatMap((entry) => calendarOccurrenceAttendeeSchema.safeParse(entry).data ?? [])
}

export function attendeeNameSuggestions(attendees: CalendarOccurrenceAttendee[]): string[] {
  const names = attendees.filter(isExpected).flatMap(({ name }) => name?.trim() || [])
  return [...new Set(names)].slice(0, MAX_NAME_SUGGESTIONS)
}
