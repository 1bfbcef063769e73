import type { CalendarOccurrence } from '@kelo/validation'
import { MINUTE_MS } from '../../shared/time.ts'
import type { Span } from './ical/eventTimes.ts'
import { findUser, type OwnAddressesIn } from './ownAnswer.ts'

/** People start recording a little before the hour. */
const PREFILL_LEAD_MS = 5 * MINUTE_MS

/** Of a recording that is only beginning, this much is looked at. */
export const AHEAD_MS = 10 * MINUTE_MS

/** How much of the shorter of the two must be shared. No link is better than a wrong one. */
const MIN_OVERLAP_SHARE = 0.5

/**
 * The event that a span of time belongs to; a span without length is a recording that begins there.
 * The best fit decides, and of equals one that names the user or lies in their own calendar, then the
 * first in the list. But an invitation without the user's yes gives way to an event that has it and
 * fits at least half as well, and so does an errand to a meeting in another calendar.
 */
export function findOverlap(
  span: Span,
  events: CalendarOccurrence[],
  ownIn: OwnAddressesIn,
): CalendarOccurrence | null {
  const fitting = events.flatMap((event) => {
    const own = ownIn(event.connectionId)
    const { isNamed, entries, answer } = findUser(event.attendees, own)
    const isDeclined = event.status === 'declined' || answer === 'declined'
    const [start, end] = [Date.parse(event.startUtc), Date.parse(event.endUtc)]
    const distance = Math.abs(start - span.start)
    // If the calendar does not tell its owner, any guest may be the user.
    const isMeeting = entries.length > 0 || (!own.owner && event.attendees.length > 0)
    // A meeting comes before an errand, and the user's copy of it before that of a colleague.
    const closeness =
      2 * Number(isMeeting) + Number(isNamed) + Number(own.sure.has(own.owner ?? ''))
    const fit = fitOf(span, { start, end })
    if (event.isAllDay || event.showAs === 'free' || isDeclined || fit <= 0) return []
    const user = isNamed ? { sure: own.sure } : own
    return { event, user, answer, fit, distance, length: end - start, isMeeting, closeness }
  })
  // Whoever presses Record as a meeting begins means that, and not the afternoon that is kept free.
  const isBackdrop = (long: (typeof fitting)[number]) =>
    fitting.some(({ length, distance }) => length <= long.length / 2 && distance < long.distance)
  const candidates = span.end > span.start ? fitting : fitting.filter((event) => !isBackdrop(event))
  const meetings = candidates.filter(({ isMeeting }) => isMeeting)
  for (const one of candidates) {
    const isElsewhere = ({ event }: typeof one) => event.connectionId !== one.event.connectionId
    // An errand would take every meeting of the user's other calendar that ends early.
    if (!one.isMeeting && meetings.some(isElsewhere)) one.fit /= 2
  }
  const [best, ...others] = candidates.sort(
    (a, b) => b.fit - a.fit || a.distance - b.distance || b.closeness - a.closeness,
  )
  if (!best || best.answer === 'accepted') return best?.event ?? null

  const accepted = others.find(({ event, fit }) => {
    const { entries, answer } = findUser(event.attendees, best.user)
    return fit >= best.fit / 2 && entries.length > 0 && answer === 'accepted'
  })
  return (accepted ?? best).event
}

const shared = (a: Span, b: Span) => Math.min(a.end, b.end) - Math.max(a.start, b.start)

/** How much the two share of what they cover together, or of the next minutes. */
function fitOf(span: Span, event: Span): number {
  if (span.end <= span.start) {
    const ahead = { start: span.start, end: span.start + AHEAD_MS }
    return event.start <= span.start + PREFILL_LEAD_MS ? shared(ahead, event) / AHEAD_MS : 0
  }
  const overlap = shared(span, event)
  const shorter = Math.min(span.end - span.start, event.end - event.start)
  if (overlap < shorter * MIN_OVERLAP_SHARE) return 0
  return overlap / (Math.max(span.end, event.end) - Math.min(span.start, event.start))
}
