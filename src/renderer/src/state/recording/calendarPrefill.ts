import { MAX_PARTICIPANTS } from '@kelo/validation'
import { clampRecordingTitle } from '../../lib/clamp.ts'
import { defaultTitle, type RecordingState } from '../recordingState.ts'

interface CalendarEvent {
  title: string
  attendeeCount: number
}

/** The event that is on right now, as far as the calendars' cache knows. */
export async function findCurrentEvent(): Promise<CalendarEvent | undefined> {
  const answer = await window.keloCalendar?.findOverlap({ instantUtc: new Date().toISOString() })
  return answer?.matched ? answer : undefined
}

/** Fills in only what the user has left alone. A larger crowd stays automatic, and is not cut. */
export function prefillFromEvent(
  recording: RecordingState,
  { title, attendeeCount }: CalendarEvent,
  isCountGiven: boolean,
): RecordingState {
  const isCountFree =
    !isCountGiven && !recording.participantCountTouched && recording.participantCount === null
  const fits = attendeeCount >= 2 && attendeeCount <= MAX_PARTICIPANTS
  return {
    ...recording,
    ...(recording.title === defaultTitle() && {
      title: clampRecordingTitle(title) || recording.title,
    }),
    ...(isCountFree && fits && { participantCount: attendeeCount }),
  }
}
