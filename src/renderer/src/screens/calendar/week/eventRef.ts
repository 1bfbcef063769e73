import type { ListedMeeting } from '@kelo/shared-types'
import type { CalendarEventRefInput } from '@kelo/validation'

/** Names one cached event. The same `eventId` in another calendar is another event. */
export type EventRef = CalendarEventRefInput

export const eventKey = ({ connectionId, eventId }: EventRef) => `${connectionId}\0${eventId}`

export function isSameEvent(a: EventRef | null, b: EventRef | null): boolean {
  return a !== null && b !== null && eventKey(a) === eventKey(b)
}

/** The bare reference: requests refuse any further field. */
export const refOf = ({ connectionId, eventId }: EventRef): EventRef => ({ connectionId, eventId })

export function linkOf({
  calendarEventId,
  calendarConnectionId = '',
}: ListedMeeting): EventRef | null {
  return calendarEventId ? { connectionId: calendarConnectionId, eventId: calendarEventId } : null
}
