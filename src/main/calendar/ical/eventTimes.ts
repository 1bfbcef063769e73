import { DAY_MS } from '../../../shared/time.ts'
import type { RawVEvent } from './parse.ts'
import { type IcsDateValue, parseIcsDateToken } from './values.ts'
import { type FindZone, UTC, type Zone } from './zones.ts'

/** Milliseconds since the epoch. The end is not part of it. */
export interface Span {
  start: number
  end: number
}

/** Further than any zone's wall clock is from another's. */
export const ZONE_MARGIN_MS = 2 * DAY_MS

export const overlaps = (a: Span, b: Span) => a.end > b.start && a.start < b.end

const within = (value: number, min: number, max: number) =>
  Number.isInteger(value) && value >= min && value <= max

/** The value's digits read as UTC. Throws when they form no real date and time. */
export function wallClockOf({ year, month, day, hour, minute, second }: IcsDateValue): number {
  const date = new Date(0)
  date.setUTCFullYear(year, month - 1, day)
  const isRealDate = within(year, 1, 9999) && within(month, 1, 12) && date.getUTCDate() === day
  const isRealTime = within(hour, 0, 23) && within(minute, 0, 59) && within(second, 0, 60)
  if (!isRealDate || !isRealTime) throw new RangeError('impossible date')
  return date.setUTCHours(hour, minute, second)
}

/** Undefined for a date and for a floating time, which belong to no zone. */
export function zoneOf(value: IcsDateValue, findZone: FindZone): Zone | undefined {
  if (value.isDate) return undefined
  if (value.isUtc) return UTC
  return value.tzid ? findZone(value.tzid) : undefined
}

/** A value without a zone is read as UTC, so that it is the same wherever the reader is. */
export function instantOf(value: IcsDateValue, findZone: FindZone): number {
  return (zoneOf(value, findZone) ?? UTC).zonedWallTimeToUtc(wallClockOf(value))
}

export function spanOf({ dtstart, dtend, durationMs = 0 }: RawVEvent, findZone: FindZone): Span {
  const start = instantOf(dtstart, findZone)
  const end = dtend ? instantOf(dtend, findZone) : start + durationMs
  return { start, end: dtstart.isDate && end <= start ? start + DAY_MS : end }
}

/** False for an event that the digits of its dates alone keep out of a window, read or not. */
export function mayTouch(event: RawVEvent, window: Span): boolean {
  const { dtstart, dtend, durationMs = 0, rrule } = event
  const roughly = ({ year, month, day }: IcsDateValue) => Date.UTC(year, month - 1, day)
  const start = roughly(dtstart)
  const length = Math.max((dtend && roughly(dtend) - start) || 0, durationMs)
  const [, until] = /UNTIL=(\d{8})/i.exec(rrule ?? '') ?? []
  const lastOfSeries = until ? roughly(parseIcsDateToken(until)) : Infinity
  const end = (rrule ? lastOfSeries : start) + length
  return !(end < window.start - ZONE_MARGIN_MS || start > window.end + ZONE_MARGIN_MS)
}
