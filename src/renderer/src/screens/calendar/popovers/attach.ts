/*
 * Decides whether a calendar event can be given a file or a meeting, and turns the event into the
 * prefill of an import.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { type CalendarOccurrence, MIN_NOTE_SCHEDULE_MIN } from '@kelo/validation'
import { clampRecordingTitle } from '../../../lib/clamp.ts'
import type { ImportPrefill } from '../../../state/imports/preflight.ts'
import { eventTitle } from '../formats.ts'
import { isSameEvent, linkOf, refOf } from '../week/eventRef.ts'
import { lengthInMinutes } from '../week/time.ts'

/** A timed event that has begun, and holds nothing yet, can be given a file or a meeting. */
export function canAttach(
  event: CalendarOccurrence,
  meetings: ListedMeeting[],
  now: Date,
): boolean {
  // Meetings without a link give null here, which matches no event.
  const isTaken = meetings.some((meeting) => isSameEvent(linkOf(meeting), event))
  // A start that does not parse compares as false, so such an event is refused.
  return !event.isAllDay && new Date(event.startUtc) < now && !isTaken
}

export function attachPrefill(event: CalendarOccurrence): ImportPrefill {
  // Only `title` is clamped; a 2-minute event is given 5 minutes.
  return {
    title: clampRecordingTitle(event.title),
    startedAtMs: Date.parse(event.startUtc),
    durationMin: Math.max(MIN_NOTE_SCHEDULE_MIN, lengthInMinutes(event)),
    linkEventRef: refOf(event),
    eventTitle: eventTitle(event.title),
  }
}
