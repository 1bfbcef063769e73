import type { CalendarOccurrenceAttendee } from '@kelo/validation'
import type { ConnectionStore } from './connections/connectionStore.ts'

/** By which addresses the events of one calendar know the user. */
export interface OwnAddresses {
  /** The account's and the calendars' logins. */
  sure: ReadonlySet<string>
  /** Whose calendar it is, which may be a colleague's. Absent where neither login nor link tells. */
  owner?: string
}

export type OwnAddressesIn = (connectionId?: string) => OwnAddresses

export const comparableAddress = (address: string) => address.trim().toLowerCase()

/** What is sent to "anna+news@example.com" reaches Anna as well. */
const mailboxOf = (address: string) => comparableAddress(address).replace(/\+.*(?=@)/, '')

export function createOwnAddresses(
  connections: Pick<ConnectionStore, 'list'>,
  accountEmail: () => string | null,
): OwnAddressesIn {
  return (connectionId) => {
    const all = connections.list()
    const logins = all.map((each) => (each.transport === 'caldav' ? each.username : ''))
    const calendar = all.find((each) => each.connectionId === connectionId)
    const source = calendar?.transport === 'caldav' ? calendar.username : calendar?.url
    // Most logins are an address, and some private links hold one.
    const [owner] = source?.replaceAll('%40', '@').match(/[^/]+@[^/]+/) ?? []
    const sure = new Set([accountEmail() ?? '', ...logins].map(mailboxOf))
    // Some attendees have no address.
    sure.delete('')
    return { sure, owner: owner && mailboxOf(owner) }
  }
}

/**
 * The user's entries in a list, and their answer, which is a yes where nobody asked them. Anyone can
 * put an event into somebody's calendar by inviting them, and claim any answer, so it has to be the
 * same in each entry. A user whose address is not known may be any of those who have not answered.
 */
export function findUser(attendees: CalendarOccurrenceAttendee[], { sure, owner }: OwnAddresses) {
  const named = attendees.filter(({ email }) => sure.has(mailboxOf(email)))
  const isNamed = named.length > 0
  const entries = isNamed ? named : attendees.filter(({ email }) => mailboxOf(email) === owner)
  const silent = attendees.filter(
    (one) => one.kind !== 'room' && one.responseStatus === 'needsAction',
  )
  const [answer = 'accepted', ...others] = new Set(
    (entries.length > 0 || owner ? entries : silent).map(({ responseStatus }) => responseStatus),
  )
  return { isNamed, entries, answer: others.length > 0 ? 'needsAction' : answer }
}
