import type { Meeting } from '@kelo/shared-types'
import type { CalendarIpcDeps } from '../../../shared/api/index.ts'
import type { CalendarLink } from '../../store/operations/annotations.ts'
import {
  CalendarEventMissingError,
  CalendarEventTakenError,
  MeetingNotFoundError,
  MeetingNotNoteError,
} from '../errors.ts'
import type { EventCache } from '../eventCache.ts'

/** What the link operations need of the meeting store. */
export interface CalendarMeetingLinks {
  get(id: string): Meeting | undefined
  linkMeetingToCalendarEvent(id: string, link: CalendarLink): Meeting
  unlinkMeetingFromCalendarEvent(id: string): Meeting
  updateNoteSchedule(id: string, startedAtUtc: string | null, durationMin: number): Meeting
}

/** What the user sets by hand. Nothing is awaited, so no one can take an event between check and write. */
export function linkOperations(cache: EventCache, meetings: CalendarMeetingLinks) {
  function existing(meetingId: string): Meeting {
    const meeting = meetings.get(meetingId)
    if (!meeting) throw new MeetingNotFoundError()
    return meeting
  }

  return {
    async linkMeeting({ meetingId, connectionId, eventId, applyEventTime }) {
      const { id } = existing(meetingId)
      const event = cache.readCachedEvent(connectionId, eventId)
      if (!event) throw new CalendarEventMissingError()
      if (cache.meetingLinkedToEvent(connectionId, eventId, id)) throw new CalendarEventTakenError()

      return meetings.linkMeetingToCalendarEvent(id, {
        calendarEventId: eventId,
        calendarConnectionId: connectionId,
        plannedStartUtc: event.startUtc,
        plannedEndUtc: event.endUtc,
        calendarEventTitle: event.title,
        manual: true,
        applyEventTime,
      })
    },

    async unlinkMeeting({ meetingId }) {
      return meetings.unlinkMeetingFromCalendarEvent(existing(meetingId).id)
    },

    async updateNoteSchedule({ meetingId, startedAtMs, durationMin }) {
      if (existing(meetingId).kind !== 'note') throw new MeetingNotNoteError()
      const startedAtUtc = startedAtMs === null ? null : new Date(startedAtMs).toISOString()
      return meetings.updateNoteSchedule(meetingId, startedAtUtc, durationMin)
    },
  } satisfies Partial<CalendarIpcDeps>
}

/** Links meetings to their old events again once these are in another connection. */
export function recoverLinks(
  cache: EventCache,
  meetings: Pick<CalendarMeetingLinks, 'linkMeetingToCalendarEvent'>,
): Meeting[] {
  const recovered = new Set<string>()
  return cache.findLostEvents().flatMap(({ meetingId, manual, ...event }) => {
    const isTaken = cache.meetingLinkedToEvent(event.connectionId, event.eventId) !== undefined
    if (isTaken || recovered.has(meetingId)) return []
    recovered.add(meetingId)
    return meetings.linkMeetingToCalendarEvent(meetingId, {
      calendarEventId: event.eventId,
      calendarConnectionId: event.connectionId,
      plannedStartUtc: event.startUtc,
      plannedEndUtc: event.endUtc,
      calendarEventTitle: event.title,
      manual: manual === 1,
    })
  })
}
