import type { Meeting } from '@kelo/shared-types'
import type { CalendarEventRefInput } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { CalendarEventTakenError } from '../../calendar/errors.ts'
import type { EventCache } from '../../calendar/eventCache.ts'
import type { LinkedEvent } from '../../store/operations/annotations.ts'

/** Ties new meetings and notes to calendar events. An event never carries more than one. */
export function createCalendarLinks(
  store: Pick<RealMeetingStore, 'linkMeetingToCalendarEvent' | 'deleteMeeting'>,
  cache: EventCache,
) {
  return {
    /** Checks the event that the user picked. Call it before any work, so a refusal costs nothing. */
    resolveLinkEvent: (ref: CalendarEventRefInput | undefined): LinkedEvent | null =>
      ref ? cache.pickedEvent(ref) : null,

    /** Deletes the new meeting if another one has taken the event since it was checked. */
    async writeManualLink(meetingId: string, event: LinkedEvent): Promise<Meeting> {
      if (!cache.meetingLinkedToEvent(event, meetingId)) {
        return store.linkMeetingToCalendarEvent(meetingId, { ...event, manual: true })
      }
      await store
        .deleteMeeting(meetingId)
        .catch((error) => console.error('Kelo: rollback after taken event failed', error))
      throw new CalendarEventTakenError()
    },

    /** When the best match is taken, the next best is not tried. */
    autoLinkByOverlap(meetingId: string, start: number, end: number): Meeting | undefined {
      try {
        const match = cache.findOverlapInInterval({ start, end })
        if (!match || cache.meetingLinkedToEvent(match, meetingId)) return undefined
        return store.linkMeetingToCalendarEvent(meetingId, { ...match, manual: false })
      } catch (error) {
        // The meeting is whole without its link.
        console.error('Kelo: calendar findOverlap failed', error)
        return undefined
      }
    },
  }
}

export type CalendarLinks = ReturnType<typeof createCalendarLinks>
