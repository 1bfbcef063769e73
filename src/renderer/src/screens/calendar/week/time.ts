import { MINUTE_MS } from '../../../../../shared/time.ts'

export const DAY_MIN = 24 * 60

/** Two instants as ISO texts; the end is exclusive. */
export interface Interval {
  startUtc: string
  endUtc: string
}

export function lengthInMinutes({ startUtc, endUtc }: Interval): number {
  return Math.max(0, Math.round((Date.parse(endUtc) - Date.parse(startUtc)) / MINUTE_MS) || 0)
}

/** Minutes since midnight as the local clock shows them, however many have really passed. */
export function wallClockMinute(instant: Date): number {
  return instant.getHours() * 60 + instant.getMinutes()
}
