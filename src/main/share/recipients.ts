import { type CalendarOccurrenceAttendee, type ShareAttendee, shareEmail } from '@kelo/validation'
import { comparableAddress, findUser, type OwnAddresses } from '../calendar/ownAnswer.ts'

const STATUS_ORDER: ShareAttendee['status'][] = ['accepted', 'tentative', 'none', 'declined']

/**
 * The people who can be written to, each once: those who accepted first, then by the event. Nobody is
 * suggested on the word of an invitation that the user has not accepted. An event that is in a
 * colleague's calendar as well may leave open which owner is the user; both are offered then.
 */
export function shareAttendees(
  attendees: CalendarOccurrenceAttendee[],
  own: OwnAddresses,
  isOwnerUser: boolean,
): ShareAttendee[] {
  const user = findUser(attendees, own)
  const selves = user.isNamed || isOwnerUser ? user.entries.map(({ email }) => email.trim()) : []
  const taken = new Set<string>()
  const people: ShareAttendee[] = []

  for (const { name = '', email: cached, responseStatus, kind } of attendees) {
    const email = cached.trim()
    if (kind === 'room' || selves.includes(email) || taken.has(comparableAddress(email))) continue
    if (!shareEmail.safeParse(email).success) continue
    taken.add(comparableAddress(email))
    const status = responseStatus === 'needsAction' ? 'none' : responseStatus
    const suggested = status === 'accepted' && user.answer === 'accepted'
    people.push({ name: name.trim(), email, status, suggested })
  }

  return people.sort((a, b) => STATUS_ORDER.indexOf(a.status) - STATUS_ORDER.indexOf(b.status))
}

/** The page names the recipients, but only the event says who may be one. */
export function areAllInvited(recipients: string[], invitees: ShareAttendee[]): boolean {
  const invited = new Set(invitees.map(({ email }) => comparableAddress(email)))
  return recipients.every((address) => invited.has(comparableAddress(address)))
}
