/*
 * Describes the calendar calls once for both ends: the service that answers them and the object
 * that the page sees. The page's version adds a subscription, through which changes to events
 * arrive without a request.
 */
import type { Meeting } from '@kelo/shared-types'
import type {
  CalendarConnectRequest,
  CalendarConnectResponse,
  CalendarDisconnectRequest,
  CalendarDisconnectResponse,
  CalendarEventsUpdatedPush,
  CalendarFindOverlapRequest,
  CalendarFindOverlapResponse,
  CalendarLinkMeetingRequest,
  CalendarListConnectionsResponse,
  CalendarListEventsForDayRequest,
  CalendarListEventsForDayResponse,
  CalendarListEventsRequest,
  CalendarListEventsResponse,
  CalendarRefreshRequest,
  CalendarRefreshResponse,
  CalendarRenameRequest,
  CalendarRenameResponse,
  CalendarUnlinkMeetingRequest,
  CalendarUpdateNoteScheduleRequest,
  SpeakerNameSuggestionsRequest,
} from '@kelo/validation'
import type { Subscribe } from '../listeners.ts'

/** The service behind the calendar channels. */
export interface CalendarIpcDeps {
  connect(request: CalendarConnectRequest): Promise<CalendarConnectResponse>
  listConnections(): Promise<CalendarListConnectionsResponse>
  rename(request: CalendarRenameRequest): Promise<CalendarRenameResponse>
  disconnect(request: CalendarDisconnectRequest): Promise<CalendarDisconnectResponse>
  refresh(request: CalendarRefreshRequest): Promise<CalendarRefreshResponse>
  /** Answers from the cache at once, and never waits for the network. */
  listEvents(request: CalendarListEventsRequest): Promise<CalendarListEventsResponse>
  findOverlap(request: CalendarFindOverlapRequest): Promise<CalendarFindOverlapResponse>
  /**
   * Bare names without speaker ids, so matching a name to a speaker is left to the caller.
   */
  speakerNameSuggestions(request: SpeakerNameSuggestionsRequest): Promise<string[]>
  /**
   * Like unlinking and the schedule update, resolves with the meeting, so the caller need not
   * fetch it again.
   */
  linkMeeting(request: CalendarLinkMeetingRequest): Promise<Meeting>
  unlinkMeeting(request: CalendarUnlinkMeetingRequest): Promise<Meeting>
  listEventsForDay(
    request: CalendarListEventsForDayRequest,
  ): Promise<CalendarListEventsForDayResponse>
  updateNoteSchedule(request: CalendarUpdateNoteScheduleRequest): Promise<Meeting>
}

/**
 * Extends the service's interface, so a call added there must also be provided to the page.
 */
export interface NativeCalendar extends CalendarIpcDeps {
  /**
   * `listEvents` answers from the cache without waiting for the network, so a page that wants
   * later changes has to listen here.
   */
  onEventsUpdated: Subscribe<[window: CalendarEventsUpdatedPush]>
}
