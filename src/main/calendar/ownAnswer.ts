import type { CalendarOccurrenceAttendee } from '@kelo/validation'
import type { CalendarSecret } from './connections/connectionStore.ts'

export const comparableAddress = (address: string) => address.trim().toLowerCase()

/** By which invitations know the user: those of the account and of the calendars. */
export function ownAddresses(
  connections: CalendarSecret[],
  accountEmail: string | null,
): ReadonlySet<string> {
  const logins = connections.flatMap((connection) =>
    connection.transport === 'caldav' ? connection.username : [],
  )
  return new Set([accountEmail ?? '', ...logins].map(comparableAddress))
}

/**
 * Anyone can put an event into somebody's calendar by inviting them. Until the user has said yes to
 * it, or at least maybe, it proves nothing about what they did at that time.
 */
export function ownAnswer(
  attendees: CalendarOccurrenceAttendee[],
  own: ReadonlySet<string>,
): CalendarOccurrenceAttendee['responseStatus'] | 'not invited' {
  const self = attendees.find(({ email }) => own.has(comparableAddress(email)))
  return self?.responseStatus ?? 'not invited'
}
