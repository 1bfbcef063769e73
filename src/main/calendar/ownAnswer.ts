import type { CalendarOccurrenceAttendee } from '@kelo/validation'
import type { CalendarSecret } from './connections/connectionStore.ts'

export const comparableAddress = (address: string) => address.trim().toLowerCase()

/** By which invitations know the user: those of the account and of the calendars. */
export function ownAddresses(
  connections: CalendarSecret[],
  accountEmail: string | null,
): ReadonlySet<string> {
  const logins = connections.map((connection) =>
    connection.transport === 'caldav' ? connection.username : addressIn(connection.url),
  )
  return new Set([accountEmail ?? '', ...logins].map(comparableAddress))
}

/** Some private links to a calendar name whose it is. */
function addressIn(feedUrl: string): string {
  return /[^/]+@[^/]+/.exec(feedUrl.replaceAll('%40', '@'))?.[0] ?? ''
}

/**
 * Anyone can put an event into somebody's calendar by inviting them. Until the user has said yes to
 * it, or at least maybe, it proves nothing about what they did at that time. The user may also be
 * invited by an address that Kelo does not know, and then be any of those who have not answered.
 */
export function ownAnswer(
  attendees: CalendarOccurrenceAttendee[],
  own: ReadonlySet<string>,
): CalendarOccurrenceAttendee['responseStatus'] | 'perhaps invited' | 'not invited' {
  const self = attendees.find(({ email }) => own.has(comparableAddress(email)))
  if (self) return self.responseStatus
  const isOpen = attendees.some(
    ({ kind, responseStatus }) => kind !== 'room' && responseStatus === 'needsAction',
  )
  return isOpen ? 'perhaps invited' : 'not invited'
}
