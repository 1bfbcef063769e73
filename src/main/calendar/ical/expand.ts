import { setImmediate as nextTurn } from 'node:timers/promises'
import { mayTouch, overlaps, type Span, spanOf, ZONE_MARGIN_MS } from './eventTimes.ts'
import { type Occurrence, toOccurrences } from './occurrence.ts'
import type { RawVEvent } from './parse.ts'
import { expandSeries, type Instance } from './series.ts'
import { createZoneFinder, type FindZone, UTC } from './zones.ts'

const MAX_EVENTS_PER_FEED = 20_000
const MAX_OCCURRENCES_PER_SERIES = 2000
const MAX_OCCURRENCES_PER_SYNC = 50_000
/** Every instance of a series is cached with its own copy of the texts and the attendees. */
const MAX_CHARS_PER_SYNC = 50_000_000
const SERIES_TIME_BUDGET_MS = 10_000

/** ISO instants. The end is not part of the window. */
export interface TimeWindow {
  windowStartUtc: string
  windowEndUtc: string
}

export interface ExpandResult {
  occurrences: Occurrence[]
  /** What was left out may lie in the window: a cap cut it off, or it could not be understood. */
  truncated: boolean
}

interface ExpandOptions extends TimeWindow {
  /** The user's own address: an event that they declined is marked so. */
  selfEmail?: string
  now?: () => number
}

interface Expansion {
  instances: Instance[]
  truncated: boolean
}

type Expand = (event: RawVEvent, findZone: FindZone, window: Span) => Expansion

const SKIPPED: Expansion = { instances: [], truncated: true }

const expandSingle: Expand = (event, findZone) => ({
  instances: [{ event, ...spanOf(event, findZone) }],
  truncated: false,
})

const isMaster = (event: RawVEvent) => Boolean(event.rrule) && !event.recurrenceId
const isCancelled = (event: RawVEvent) => event.status === 'CANCELLED'

/**
 * The occurrences of the events within a window. Nothing in a calendar can make it fail, and it
 * lets the event loop run between one UID and the next.
 */
export async function groupAndExpand(
  events: RawVEvent[],
  { windowStartUtc, windowEndUtc, selfEmail, now = Date.now }: ExpandOptions,
): Promise<ExpandResult> {
  const window: Span = { start: Date.parse(windowStartUtc), end: Date.parse(windowEndUtc) }
  const deadline = now() + SERIES_TIME_BUDGET_MS
  const findZone = createZoneFinder()
  const occurrences: Occurrence[] = []
  // A single event of years ago must not take the place of one that can be shown.
  const relevant = events.filter(
    (event) => event.rrule || event.recurrenceId || mayTouch(event, window),
  )
  let truncated = relevant.length > MAX_EVENTS_PER_FEED
  let chars = 0

  /** An unusable rule, an unknown zone or an impossible date costs one event, not the calendar. */
  function orSkipped(event: RawVEvent, expand: Expand): Expansion {
    try {
      return expand(event, findZone, window)
    } catch {
      return {
        instances: [],
        truncated: mayTouch(event, window) && mayTouchAtAll(event, expand, window),
      }
    }
  }

  function expandGroup(group: RawVEvent[]): Expansion[] {
    const master = group.find(isMaster)
    if (!master) return group.map((event) => orSkipped(event, expandSingle))
    if (isCancelled(master)) return []
    if (now() >= deadline) return [SKIPPED]

    const overrides = group.filter((event) => event.recurrenceId)
    const room = MAX_OCCURRENCES_PER_SYNC - occurrences.length
    const budget = Math.min(MAX_OCCURRENCES_PER_SERIES, room)
    return [
      orSkipped(master, (master, zones, span) =>
        expandSeries({ master, overrides }, { window: span, budget, findZone: zones }),
      ),
    ]
  }

  const groups = Map.groupBy(relevant.slice(0, MAX_EVENTS_PER_FEED), ({ uid }) => uid)
  for (const [uid, group] of groups) {
    if (occurrences.length >= MAX_OCCURRENCES_PER_SYNC) return { occurrences, truncated: true }
    await nextTurn()

    const expansions = expandGroup(group)
    truncated ||= expansions.some((expansion) => expansion.truncated)
    const listed = expansions
      .flatMap(({ instances }) => instances)
      .filter((instance) => !isCancelled(instance.event) && overlaps(instance, window))

    for (const occurrence of toOccurrences(uid, listed, selfEmail)) {
      chars += JSON.stringify(occurrence).length
      if (chars > MAX_CHARS_PER_SYNC) return { occurrences, truncated: true }
      occurrences.push(occurrence)
    }
  }
  return { occurrences, truncated }
}

/**
 * Most of what cannot be read has only an unknown zone, and is over whatever zone that is. A count
 * of hours or less is over no later than one of days.
 */
function mayTouchAtAll(event: RawVEvent, expand: Expand, { start, end }: Span): boolean {
  const around = { start: start - ZONE_MARGIN_MS, end: end + ZONE_MARGIN_MS }
  const rrule = event.rrule?.replace(/HOURLY|MINUTELY|SECONDLY/i, 'DAILY')
  try {
    const { instances } = expand({ ...event, rrule }, () => UTC, around)
    return instances.some((instance) => overlaps(instance, around))
  } catch {
    return true
  }
}
