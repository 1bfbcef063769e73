import type { CalendarOccurrenceAttendee } from '@kelo/validation'
import type { CalendarSecret } from './connections/connectionStore.ts'

/** By which addresses the events of one calendar know the user. */
export interface OwnAddresses {
  /** The account's and the calendars' logins. */
  sure: ReadonlySet<string>
  /** Whose calendar it is, which may be a colleague's. Empty where neither login nor link tells. */
  owner: string
}

export type OwnAddressesIn = (connectionId: string) => OwnAddresses

export const comparableAddress = (address: string) => address.trim().toLowerCase()

/** What is sent to "anna+news@example.com" reaches Anna as well. */
const mailboxOf = (address: string) => comparableAddress(address).replace(/\+.*(?=@)/, '')

export function ownAddresses(
  connections: CalendarSecret[],
  accountEmail: string | null,
  connectionId?: string,
): OwnAddresses {
  const logins = connections.map((each) => (each.transport === 'caldav' ? each.username : ''))
  const calendar = connections.find((each) => each.connectionId === connectionId)
  const source = calendar?.transport === 'caldav' ? calendar.username : calendar?.url
  // Most logins are an address, and some private links hold one.
  const [owner = ''] = source?.replaceAll('%40', '@').match(/[^/]+@[^/]+/) ?? []
  const sure = new Set([accountEmail ?? '', ...logins].map(mailboxOf))
  return { sure, owner: mailboxOf(owner) }
}

/** The user's entries in a list. The calendar's owner is the user only if no surer address is there. */
export function ownEntries(attendees: CalendarOccurrenceAttendee[], { sure, owner }: OwnAddresses) {
  const surely = attendees.filter(({ email }) => sure.has(mailboxOf(email)))
  return surely.length > 0 ? surely : attendees.filter(({ email }) => mailboxOf(email) === owner)
}

/**
 * Anyone can put an event into somebody's calendar by inviting them, and claim any answer. So a yes
 * has to stand at each of the user's addresses. A user whose address is not known may be any of those
 * who have not answered.
 */
export function ownAnswer(attendees: CalendarOccurrenceAttendee[], own: OwnAddresses) {
  const entries = ownEntries(attendees, own)
  const silent = attendees.filter(
    (one) => one.kind !== 'room' && one.responseStatus === 'needsAction',
  )
  const mayBeOwn = entries.length > 0 || own.owner ? entries : silent
  const [answer, ...others] = new Set(mayBeOwn.map(({ responseStatus }) => responseStatus))
  return others.length > 0 ? 'needsAction' : (answer ?? 'not invited')
}

/** Whether an event proves anything about what the user did at that time. */
export const isTrusted = (attendees: CalendarOccurrenceAttendee[], own: OwnAddresses) =>
  ['accepted', 'not invited'].includes(ownAnswer(attendees, own))
