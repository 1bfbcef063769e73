import type { CalendarOccurrence } from '@kelo/validation'
import { MINUTE_MS } from '../../shared/time.ts'
import type { Span } from './ical/eventTimes.ts'
import { isTrusted, type OwnAddressesIn, ownAnswer, ownEntries } from './ownAnswer.ts'

/** People start recording a little before the hour. */
const LEAD_MS = 5 * MINUTE_MS

/** Of a recording that is only beginning, this much is looked at. */
export const AHEAD_MS = 10 * MINUTE_MS

/** How much of the shorter of the two must be shared. No link is better than a wrong one. */
const MIN_OVERLAP_SHARE = 0.5

/**
 * The event that a span of time belongs to; a span without length is a recording that begins there.
 * The best fit decides. But an invitation without the user's yes gives way to an event that has it
 * and fits at least half as well. Of equals, the first in the list counts.
 */
export function findOverlap(
  span: Span,
  events: CalendarOccurrence[],
  ownIn: OwnAddressesIn,
): CalendarOccurrence | null {
  const candidates = events.flatMap((event) => {
    const { attendees, isAllDay, showAs, status } = event
    const own = ownIn(event.connectionId)
    const isDeclined = status === 'declined' || ownAnswer(attendees, own) === 'declined'
    if (isAllDay || showAs === 'free' || isDeclined) return []

    const times = { start: Date.parse(event.startUtc), end: Date.parse(event.endUtc) }
    const distance = Math.abs(times.start - span.start)
    const isNamed = ownEntries(attendees, { ...own, owner: '' }).length > 0
    return { event, own, fit: fitOf(span, times), distance, isNamed }
  })
  const [best, ...others] = candidates
    .filter(({ fit }) => fit > 0)
    .sort(
      (a, b) => b.fit - a.fit || a.distance - b.distance || Number(b.isNamed) - Number(a.isNamed),
    )
  if (!best || isTrusted(best.event.attendees, best.own)) return best?.event ?? null

  const accepted = others.find(
    ({ event, fit }) => fit >= best.fit / 2 && ownAnswer(event.attendees, best.own) === 'accepted',
  )
  return (accepted ?? best).event
}

const shared = (a: Span, b: Span) => Math.min(a.end, b.end) - Math.max(a.start, b.start)

/** How much the two share of what they cover together, or of the next minutes. */
function fitOf(span: Span, event: Span): number {
  if (span.end <= span.start) {
    const ahead = { start: span.start, end: span.start + AHEAD_MS }
    return event.start <= span.start + LEAD_MS ? shared(ahead, event) / AHEAD_MS : 0
  }
  const overlap = shared(span, event)
  const shorter = Math.min(span.end - span.start, event.end - event.start)
  if (overlap < shorter * MIN_OVERLAP_SHARE) return 0
  return overlap / (Math.max(span.end, event.end) - Math.min(span.start, event.start))
}
