import { z } from 'zod'
import { id, isoCalendarDate, isoDateTime, startInstantMs } from '../fields.ts'
import {
  CALENDAR_EVENT_ID_MAX,
  CALENDAR_NAME_MAX,
  CALENDAR_PASSWORD_MAX,
  CALENDAR_URL_MAX,
  CALENDAR_USERNAME_MAX,
  MAX_NOTE_DURATION_MIN,
  MIN_NOTE_SCHEDULE_MIN,
} from '../limits.ts'
import { text, trimmedText } from '../text.ts'

export const calendarConnectionId = id
export const calendarEventId = text(1, CALENDAR_EVENT_ID_MAX)
export const calendarName = trimmedText(1, CALENDAR_NAME_MAX)
export const calendarConnectName = trimmedText(0, CALENDAR_NAME_MAX)
const calendarUrl = trimmedText(1, CALENDAR_URL_MAX)

export const calendarEventRefSchema = z.strictObject({
  connectionId: calendarConnectionId,
  eventId: calendarEventId,
})
export type CalendarEventRefInput = z.output<typeof calendarEventRefSchema>

export const calendarConnectRequestSchema = z.discriminatedUnion('transport', [
  z.strictObject({
    transport: z.literal('ics'),
    url: calendarUrl,
    name: calendarConnectName.optional(),
  }),
  z.strictObject({
    transport: z.literal('caldav'),
    serverUrl: calendarUrl,
    username: text(1, CALENDAR_USERNAME_MAX),
    password: text(1, CALENDAR_PASSWORD_MAX),
    name: calendarConnectName.optional(),
  }),
])
export type CalendarConnectRequest = z.output<typeof calendarConnectRequestSchema>

export const calendarRenameRequestSchema = z.strictObject({
  connectionId: calendarConnectionId,
  name: calendarName,
})
export type CalendarRenameRequest = z.output<typeof calendarRenameRequestSchema>

export const calendarDisconnectRequestSchema = z.object({ connectionId: calendarConnectionId })
export type CalendarDisconnectRequest = z.output<typeof calendarDisconnectRequestSchema>

export const calendarRefreshRequestSchema = z.strictObject({ connectionId: calendarConnectionId })
export type CalendarRefreshRequest = z.output<typeof calendarRefreshRequestSchema>

export const calendarListEventsRequestSchema = z.object({
  windowStartUtc: isoDateTime,
  windowEndUtc: isoDateTime,
})
export type CalendarListEventsRequest = z.output<typeof calendarListEventsRequestSchema>

export const calendarListEventsForDayRequestSchema = z.strictObject({ dateIso: isoCalendarDate })
export type CalendarListEventsForDayRequest = z.output<typeof calendarListEventsForDayRequestSchema>

export const calendarFindOverlapRequestSchema = z.object({ instantUtc: isoDateTime })
export type CalendarFindOverlapRequest = z.output<typeof calendarFindOverlapRequestSchema>

export const speakerNameSuggestionsRequestSchema = z.strictObject({ meetingId: id })
export type SpeakerNameSuggestionsRequest = z.output<typeof speakerNameSuggestionsRequestSchema>

export const calendarLinkMeetingRequestSchema = calendarEventRefSchema.extend({
  meetingId: id,
  /** Gives a document the event's start and length too. Ignored for a recording. */
  applyEventTime: z.boolean().optional(),
})
export type CalendarLinkMeetingRequest = z.output<typeof calendarLinkMeetingRequestSchema>

export const calendarUnlinkMeetingRequestSchema = z.strictObject({ meetingId: id })
export type CalendarUnlinkMeetingRequest = z.output<typeof calendarUnlinkMeetingRequestSchema>

export const calendarUpdateNoteScheduleRequestSchema = z.strictObject({
  meetingId: id,
  /** Null clears the time. */
  startedAtMs: startInstantMs.nullable(),
  durationMin: z.int().min(MIN_NOTE_SCHEDULE_MIN).max(MAX_NOTE_DURATION_MIN),
})
export type CalendarUpdateNoteScheduleRequest = z.output<
  typeof calendarUpdateNoteScheduleRequestSchema
>
