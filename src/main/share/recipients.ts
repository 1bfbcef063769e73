import { type CalendarOccurrenceAttendee, type ShareAttendee, shareEmail } from '@kelo/validation'

const STATUS_ORDER: ShareAttendee['status'][] = ['accepted', 'tentative', 'none', 'declined']

const comparable = (address: string) => address.trim().toLowerCase()

/** The people who can be written to, each once: those who accepted first, then by the event. */
export function shareAttendees(
  attendees: CalendarOccurrenceAttendee[],
  selfEmails: (string | null)[],
): ShareAttendee[] {
  const taken = new Set(selfEmails.map((address) => comparable(address ?? '')))
  const people: ShareAttendee[] = []

  for (const { name = '', email: cached, responseStatus, kind } of attendees) {
    const email = cached.trim()
    if (kind === 'room' || taken.has(comparable(email))) continue
    if (!shareEmail.safeParse(email).success) continue
    taken.add(comparable(email))
    const status = responseStatus === 'needsAction' ? 'none' : responseStatus
    people.push({ name: name.trim(), email, status })
  }

  return people.sort((a, b) => STATUS_ORDER.indexOf(a.status) - STATUS_ORDER.indexOf(b.status))
}

/** The page names the recipients, but only the event says who may be one. */
export function areAllInvited(recipients: string[], invitees: ShareAttendee[]): boolean {
  const invited = new Set(invitees.map(({ email }) => comparable(email)))
  return recipients.every((address) => invited.has(comparable(address)))
}
