import type { Meeting } from '@kelo/shared-types'
import type { CalendarEventRefInput, CalendarOccurrence } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { CalendarEventMissingError, CalendarEventTakenError } from '../../calendar/errors.ts'

export type CachedEvent = Pick<
  CalendarOccurrence,
  'connectionId' | 'eventId' | 'title' | 'startUtc' | 'endUtc'
>

/** The events of the connected calendars, as last fetched. No lookup waits for a server. */
export interface EventCache {
  readCachedEvent(connectionId: string, eventId: string): CachedEvent | null
  /** The best match for an interval given as ISO 8601 texts. */
  findOverlapInInterval(startUtc: string, endUtc: string): CachedEvent | null
  /** The id of a meeting or note, other than `exceptMeetingId`, that is linked to the event. */
  meetingLinkedToEvent(
    connectionId: string,
    eventId: string,
    exceptMeetingId?: string,
  ): string | undefined
}

/** Ties new meetings and notes to calendar events. An event never carries more than one. */
export function createCalendarLinks(
  store: Pick<RealMeetingStore, 'linkMeetingToCalendarEvent' | 'deleteMeeting'>,
  cache: EventCache,
) {
  function isTaken({ connectionId, eventId }: CachedEvent, exceptMeetingId?: string): boolean {
    return cache.meetingLinkedToEvent(connectionId, eventId, exceptMeetingId) !== undefined
  }

  function link(meetingId: string, event: CachedEvent, { manual }: { manual: boolean }): Meeting {
    return store.linkMeetingToCalendarEvent(meetingId, {
      calendarEventId: event.eventId,
      calendarConnectionId: event.connectionId,
      plannedStartUtc: event.startUtc,
      plannedEndUtc: event.endUtc,
      calendarEventTitle: event.title,
      manual,
    })
  }

  return {
    /** Checks the event that the user picked. Call it before any work, so a refusal costs nothing. */
    resolveLinkEvent(ref: CalendarEventRefInput | undefined): CachedEvent | null {
      if (!ref) return null
      const event = cache.readCachedEvent(ref.connectionId, ref.eventId)
      if (!event) throw new CalendarEventMissingError()
      if (isTaken(event)) throw new CalendarEventTakenError()
      return event
    },

    /** Deletes the new meeting if another one has taken the event since it was checked. */
    async writeManualLink(meetingId: string, event: CachedEvent): Promise<Meeting> {
      if (!isTaken(event, meetingId)) return link(meetingId, event, { manual: true })
      await store
        .deleteMeeting(meetingId)
        .catch((error) => console.error('Kelo: rollback after taken event failed', error))
      throw new CalendarEventTakenError()
    },

    /** When the best match is taken, the next best is not tried. */
    autoLinkByOverlap(meetingId: string, startMs: number, endMs: number): Meeting | undefined {
      try {
        const startUtc = new Date(startMs).toISOString()
        const match = cache.findOverlapInInterval(startUtc, new Date(endMs).toISOString())
        if (!match || isTaken(match, meetingId)) return undefined
        return link(meetingId, match, { manual: false })
      } catch (error) {
        // The meeting is whole without its link.
        console.error('Kelo: calendar findOverlap failed', error)
        return undefined
      }
    },
  }
}

export type CalendarLinks = ReturnType<typeof createCalendarLinks>
