import { CALENDAR_EVENT_MISSING, CALENDAR_EVENT_TAKEN } from '@kelo/validation'
import { messageOf } from './ipcError.ts'

/** The event has left the calendar, or another item is linked to it. */
export type EventLinkFailure = 'missing' | 'taken'

/** Why the main process refused to link a calendar event, if that is what it refused. */
export function eventLinkFailure(error: unknown): EventLinkFailure | null {
  const message = messageOf(error)
  if (message.includes(CALENDAR_EVENT_MISSING)) return 'missing'
  return message.includes(CALENDAR_EVENT_TAKEN) ? 'taken' : null
}
