import type { CalendarOccurrenceAttendee } from '@kelo/validation'
import type { CalendarSecret } from './connections/connectionStore.ts'

export const comparableAddress = (address: string) => address.trim().toLowerCase()

/** What is sent to "anna+news@example.com" reaches Anna as well. */
const mailboxOf = (address: string) => comparableAddress(address).replace(/\+.*(?=@)/, '')

/**
 * By which invitations know the user: those of the calendars, the event's own first, and of the
 * account. An empty one stands for the address of a calendar that does not tell it, and for them all
 * while none can be read.
 */
export function ownAddresses(
  connections: CalendarSecret[],
  accountEmail: string | null,
  eventConnectionId?: string,
): ReadonlySet<string> {
  const holdsEvent = ({ connectionId }: CalendarSecret) =>
    Number(connectionId === eventConnectionId)
  const addresses = connections
    .toSorted((a, b) => holdsEvent(b) - holdsEvent(a))
    .map((connection) =>
      addressIn(connection.transport === 'caldav' ? connection.username : connection.url),
    )
  if (addresses.length === 0) addresses.push('')
  return new Set([...addresses, ...(accountEmail ? [accountEmail] : [])].map(mailboxOf))
}

/** Most logins are an address, and some private links hold one. */
function addressIn(text: string): string {
  return /[^/]+@[^/]+/.exec(text.replaceAll('%40', '@'))?.[0] ?? ''
}

export const isOwn = (email: string, own: ReadonlySet<string>) => own.has(mailboxOf(email))

/**
 * Anyone can put an event into somebody's calendar by inviting them. Until the user has said yes to
 * it, or at least maybe, it proves nothing about what they did at that time. A user whose address is
 * not known may be any of those who have not answered.
 */
export function ownAnswer(
  attendees: CalendarOccurrenceAttendee[],
  own: ReadonlySet<string>,
): CalendarOccurrenceAttendee['responseStatus'] | 'perhaps invited' | 'not invited' {
  // Its calendar's address comes first: of any other, the sender can claim that it has accepted.
  for (const address of own) {
    const selves = attendees.filter(({ email }) => mailboxOf(email) === address)
    const answers = selves.map(({ responseStatus }) => responseStatus)
    if (answers.length > 0) return answers.find((answer) => answer !== 'accepted') ?? 'accepted'
  }
  const isOpen = attendees.some(
    ({ kind, responseStatus }) => kind !== 'room' && responseStatus === 'needsAction',
  )
  return own.has('') && isOpen ? 'perhaps invited' : 'not invited'
}
