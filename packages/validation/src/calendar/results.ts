import { z } from 'zod'
import { isoDateTime } from '../fields.ts'
import {
  CALENDAR_ATTENDEE_NAME_MAX,
  CALENDAR_EVENT_DESCRIPTION_MAX,
  CALENDAR_EVENT_LOCATION_MAX,
  CALENDAR_EVENT_TITLE_MAX,
  MEETING_TITLE_MAX,
} from '../limits.ts'
import { text } from '../text.ts'
import type { CalendarConnectErrorReason } from './constants.ts'
import {
  type CalendarListEventsRequest,
  calendarConnectionId,
  calendarEventId,
} from './requests.ts'

export type CalendarConnectResponse =
  | {
      status: 'connected'
      connectionId: string
      name: string
      /** The calendar was there already, and has been refreshed instead of added. */
      alreadyConnected?: boolean
    }
  | { status: 'error'; reason: CalendarConnectErrorReason }

export type CalendarRenameResponse = { status: 'ok' | 'not_found' }
export type CalendarDisconnectResponse = { status: 'ok' | 'not_found' }
export type CalendarRefreshResponse = { status: 'ok' | 'error' | 'not_found' }

export const calendarConnectionSummarySchema = z.object({
  connectionId: calendarConnectionId,
  transport: z.enum(['ics', 'caldav']),
  name: z.string(),
  host: z.string(),
  status: z.enum(['connected', 'needs-reauth', 'error']),
  lastSyncedAt: isoDateTime.nullable(),
  /** "truncated" when the last synchronisation got only some of the events. */
  syncNote: z.literal('truncated').nullable(),
  createdAt: isoDateTime,
})
export type CalendarConnectionSummary = z.output<typeof calendarConnectionSummarySchema>
export type CalendarListConnectionsResponse = CalendarConnectionSummary[]

export const calendarOccurrenceAttendeeSchema = z.object({
  name: text(0, CALENDAR_ATTENDEE_NAME_MAX).optional(),
  email: z.email(),
  responseStatus: z.enum(['accepted', 'tentative', 'declined', 'needsAction']),
  /** Missing in attendees that were cached before rooms were told apart. */
  kind: z.enum(['person', 'room']).optional(),
})
export type CalendarOccurrenceAttendee = z.output<typeof calendarOccurrenceAttendeeSchema>

export const calendarOccurrenceSchema = z.object({
  connectionId: calendarConnectionId,
  eventId: calendarEventId,
  title: text(0, CALENDAR_EVENT_TITLE_MAX),
  startUtc: isoDateTime,
  endUtc: isoDateTime,
  isAllDay: z.boolean(),
  attendeeCount: z.int().min(0),
  status: z.enum(['confirmed', 'declined', 'tentative']),
  showAs: z.enum(['busy', 'free']),
  conferenceUrl: z.url().optional(),
  location: text(0, CALENDAR_EVENT_LOCATION_MAX).optional(),
  description: text(0, CALENDAR_EVENT_DESCRIPTION_MAX).optional(),
  attendees: z.array(calendarOccurrenceAttendeeSchema),
})
export type CalendarOccurrence = z.output<typeof calendarOccurrenceSchema>

export interface CalendarListEventsForDayResponse {
  occurrences: CalendarOccurrence[]
}

export interface CalendarListEventsResponse {
  occurrences: CalendarOccurrence[]
  /** A synchronisation is under way, so the list may still change. */
  syncing: boolean
}

export const calendarFindOverlapResponseSchema = z.discriminatedUnion('matched', [
  z.object({
    matched: z.literal(true),
    connectionId: calendarConnectionId,
    eventId: calendarEventId,
    title: text(0, MEETING_TITLE_MAX),
    attendeeCount: z.int().min(0),
  }),
  z.object({ matched: z.literal(false) }),
])
export type CalendarFindOverlapResponse = z.output<typeof calendarFindOverlapResponseSchema>

/** The window whose cached events changed. */
export type CalendarEventsUpdatedPush = CalendarListEventsRequest
