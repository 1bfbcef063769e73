import type { CalendarOccurrence } from '@kelo/validation'
import { MINUTE_MS } from '../../shared/time.ts'
import type { Span } from './ical/eventTimes.ts'
import { ownAnswer } from './ownAnswer.ts'

/** People start recording a little before the hour. */
export const PREFILL_LEAD_MS = 5 * MINUTE_MS

/** How much of the shorter of the two must be shared. No link is better than a wrong one. */
const MIN_OVERLAP_SHARE = 0.5

/** By which the events of a connection know the user. */
export type OwnAddresses = (connectionId: string) => ReadonlySet<string>

/**
 * The event that a span of time belongs to. A span without length asks which event is on at its
 * start, or about to begin. What the user is known to have agreed to comes before all else.
 */
export function findOverlap(
  span: Span,
  events: CalendarOccurrence[],
  own: OwnAddresses = () => new Set(),
): CalendarOccurrence | null {
  const score = span.end > span.start ? scoreOverInterval : scoreAtInstant
  const candidates = events.filter(takesUserTime).flatMap((event) => {
    const times = { start: Date.parse(event.startUtc), end: Date.parse(event.endUtc) }
    const points = score(span, times)
    if (points === undefined) return []
    const distance = Math.abs(times.start - span.start)
    const consent = consentTo(event, own(event.connectionId))
    const key = `${event.connectionId}:${event.eventId}`
    return { event, consent, points, distance, key }
  })
  candidates.sort(
    (a, b) =>
      b.consent - a.consent ||
      b.points - a.points ||
      a.distance - b.distance ||
      (a.key < b.key ? -1 : 1),
  )
  return candidates[0]?.event ?? null
}

/**
 * 3 for a yes and for an appointment of the user's own, 0 for an invitation without a yes. In
 * between lies one that names others only, as one to a whole team or to an alias does.
 */
function consentTo({ attendees }: CalendarOccurrence, own: ReadonlySet<string>): number {
  const answer = ownAnswer(attendees, own)
  if (answer === 'not invited') return attendees.length === 0 ? 3 : 2
  if (answer === 'perhaps invited') return 1
  return answer === 'accepted' || answer === 'tentative' ? 3 : 0
}

function takesUserTime({ isAllDay, showAs, status }: CalendarOccurrence): boolean {
  return !isAllDay && showAs !== 'free' && status !== 'declined'
}

function scoreAtInstant({ start: instant }: Span, event: Span): number | undefined {
  if (instant < event.start - PREFILL_LEAD_MS || instant >= event.end) return undefined
  return event.start <= instant ? 1 : 0
}

function scoreOverInterval(span: Span, event: Span): number | undefined {
  const overlap = Math.min(span.end, event.end) - Math.max(span.start, event.start)
  const shorter = Math.min(span.end - span.start, event.end - event.start)
  return overlap > 0 && overlap >= shorter * MIN_OVERLAP_SHARE ? overlap : undefined
}
