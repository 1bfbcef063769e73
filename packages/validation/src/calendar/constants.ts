/** The days around today whose events are cached. */
export const CALENDAR_SYNC_WINDOW_DAYS = { before: 30, after: 90 } as const

// Each of these four is the whole message of a rejected link or schedule operation. Crossing to
// the UI wraps it in more words, so look for it inside a message rather than comparing.
export const CALENDAR_EVENT_MISSING = 'calendar_event_missing'
export const CALENDAR_EVENT_TAKEN = 'calendar_event_taken'
export const MEETING_NOT_FOUND = 'meeting_not_found'
export const MEETING_NOT_NOTE = 'meeting_not_note'

export const CALENDAR_CONNECT_ERROR_REASONS = [
  'invalid_url',
  'insecure_url',
  'blocked_address',
  'unreachable',
  'invalid_credentials',
  'not_a_calendar',
  'too_large',
  'discovery_failed',
  'redirect_blocked',
  'storage_unavailable',
  'limit_reached',
] as const
export type CalendarConnectErrorReason = (typeof CALENDAR_CONNECT_ERROR_REASONS)[number]
