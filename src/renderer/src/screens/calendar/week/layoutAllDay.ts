import { DAY_MS } from '../../../../../shared/time.ts'
import { createLanes } from './lanes.ts'
import type { TimedInput } from './layoutWeek.ts'
import type { Interval } from './time.ts'

const ALL_DAY_CAP = 20

export interface AllDayBar<Event> {
  event: Event
  /** From 0 for Monday; both are inclusive. */
  startCol: number
  endCol: number
  row: number
}

export interface AllDayLayout<Event> {
  bars: AllDayBar<Event>[]
  hiddenCount: number
}

// An all-day event has dates, not instants. They are stored as UTC midnights and must be read in
// UTC: west of it, the local reading is the day before.
const dayNumber = (isoText: string) => Math.floor(Date.parse(isoText) / DAY_MS)

/** The event's first and last date, inclusive, in days since 1970. */
export function allDaySpan({ startUtc, endUtc }: Interval): { first: number; last: number } {
  const first = dayNumber(startUtc)
  return { first, last: Math.max(first, dayNumber(endUtc) - 1) }
}

/** Packs the week's all-day events into as few rows as possible. */
export function layoutAllDay<Event extends TimedInput>(
  events: readonly Event[],
  dayKeys: readonly string[],
): AllDayLayout<Event> {
  const monday = dayNumber(dayKeys[0] ?? '')
  const sunday = monday + dayKeys.length - 1
  const inWeek = events
    .map((event) => ({ event, ...allDaySpan(event) }))
    .filter(({ first, last }) => last >= monday && first <= sunday)
    .sort(
      (a, b) =>
        a.first - b.first || b.last - a.last || a.event.eventId.localeCompare(b.event.eventId),
    )

  const rows = createLanes()
  const bars = inWeek.slice(0, ALL_DAY_CAP).map(({ event, first, last }) => {
    const startCol = Math.max(first, monday) - monday
    const endCol = Math.min(last, sunday) - monday
    return { event, startCol, endCol, row: rows.place(startCol, endCol + 1) }
  })
  return { bars, hiddenCount: inWeek.length - bars.length }
}
