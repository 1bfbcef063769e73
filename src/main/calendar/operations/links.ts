import type { Meeting } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { CalendarIpcDeps } from '../../../shared/api/index.ts'
import { MeetingNotFoundError, MeetingNotNoteError } from '../errors.ts'
import type { EventCache } from '../eventCache.ts'

/** What the link operations need of the meeting store. */
export type CalendarMeetingLinks = Pick<
  RealMeetingStore,
  'get' | 'linkMeetingToCalendarEvent' | 'unlinkMeetingFromCalendarEvent' | 'updateNoteSchedule'
>

/** What the user sets by hand. Nothing is awaited, so no one can take an event between check and write. */
export function linkOperations(cache: EventCache, meetings: CalendarMeetingLinks) {
  function existing(meetingId: string): Meeting {
    const meeting = meetings.get(meetingId)
    if (!meeting) throw new MeetingNotFoundError()
    return meeting
  }

  return {
    async linkMeeting({ meetingId, applyEventTime, ...ref }) {
      const { id } = existing(meetingId)
      const event = cache.pickedEvent(ref, id)
      return meetings.linkMeetingToCalendarEvent(id, { ...event, manual: true, applyEventTime })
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
    if (cache.meetingLinkedToEvent(event) || recovered.has(meetingId)) return []
    recovered.add(meetingId)
    return meetings.linkMeetingToCalendarEvent(meetingId, { ...event, manual: manual === 1 })
  })
}
