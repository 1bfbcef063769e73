import { DAY_MS } from '../../../shared/time.ts'
import { instantOf, type Span, spanOf, wallClockOf, ZONE_MARGIN_MS, zoneOf } from './eventTimes.ts'
import type { RawVEvent } from './parse.ts'
import { readRule } from './rule.ts'
import type { IcsDateValue } from './values.ts'
import { type FindZone, UTC } from './zones.ts'

// The expander may have to walk from the first instance, and cannot be interrupted on the way.
const MAX_SERIES_AGE_MS = 10 * 365.25 * DAY_MS
const MAX_EXCLUSIONS_IN_WINDOW = 10_000

/** One turn of an event: when it is, and which VEVENT describes it. */
export interface Instance extends Span {
  event: RawVEvent
}

interface Series {
  master: RawVEvent
  overrides: RawVEvent[]
}

interface SeriesOptions {
  window: Span
  /** How many instances may be looked at, counting those that turn out to be excluded. */
  budget: number
  findZone: FindZone
}

/** The instances that the rule places in or near the window. Throws for an unusable series. */
export function expandSeries({ master, overrides }: Series, options: SeriesOptions) {
  const { window, budget, findZone } = options
  const firstStart = wallClockOf(master.dtstart)

  const rule = readRule(master.rrule ?? '', firstStart)
  const ownZone = zoneOf(master.dtstart, findZone)
  const zone = ownZone ?? UTC
  const first = spanOf(master, findZone)
  const length = first.end - first.start

  /** Where the series or the value has no zone, the digits are all that the two share. */
  const instantInSeries = (value: IcsDateValue) =>
    ((ownZone && zoneOf(value, findZone)) ?? zone).zonedWallTimeToUtc(wallClockOf(value))

  const lastStart = rule.until ? instantInSeries(inclusiveEnd(rule.until)) : Infinity
  const from = Math.max(zone.utcToZonedWallClock(window.start) - length, firstStart)
  const to = Math.min(zone.utcToZonedWallClock(window.end), lastStart + ZONE_MARGIN_MS)
  const isOld = firstStart < window.start - MAX_SERIES_AGE_MS
  if (isOld && !rule.isQuick && from <= to) throw new RangeError('series too old')

  const starts = rule
    .between(from, to)
    .slice(0, budget + 1)
    .map(zone.zonedWallTimeToUtc)
    .filter((start) => start <= lastStart)

  const excluded = new Set(
    exclusionsNear(master.exdates, from, to).map((exdate) =>
      readable(() => instantInSeries(exdate)),
    ),
  )
  const overridden = overridesByStart(overrides, (recurrenceId) =>
    master.dtstart.isDate ? wallClockOf(recurrenceId) : instantOf(recurrenceId, findZone),
  )

  let truncated = starts.length > budget
  const instances = starts
    .slice(0, budget)
    .filter((start) => !excluded.has(start))
    .flatMap((start): Instance[] => {
      const override = overridden.get(start)
      if (!override) return [{ event: master, start, end: start + length }]
      const span = readable(() => spanOf(override, findZone))
      if (span) return [{ event: override, ...span }]
      truncated ||= override.status !== 'CANCELLED'
      return []
    })
  return { instances, truncated }
}

/** An unknown zone or an impossible date in a detail costs that detail, not the series. */
function readable<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

/** A series that ends on a date still runs on that day. */
function inclusiveEnd(until: IcsDateValue): IcsDateValue {
  return until.isDate ? { ...until, hour: 23, minute: 59, second: 59 } : until
}

function exclusionsNear(exdates: IcsDateValue[], from: number, to: number): IcsDateValue[] {
  const near = exdates.filter((exdate) => {
    const wallClock = readable(() => wallClockOf(exdate)) ?? Number.NaN
    return wallClock > from - ZONE_MARGIN_MS && wallClock < to + ZONE_MARGIN_MS
  })
  if (near.length > MAX_EXCLUSIONS_IN_WINDOW) throw new RangeError('too many exclusions')
  return near
}

function overridesByStart(overrides: RawVEvent[], startOf: (id: IcsDateValue) => number) {
  const byStart = new Map<number, RawVEvent>()
  for (const override of overrides) {
    const { recurrenceId } = override
    const start = recurrenceId && readable(() => startOf(recurrenceId))
    if (start !== undefined) byStart.set(start, override)
  }
  return byStart
}
