export const MINUTE_MS = 60_000
export const DAY_MIN = 24 * 60
/** For calendar dates in UTC only. A local day can be an hour shorter or longer. */
export const UTC_DAY_MS = DAY_MIN * MINUTE_MS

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
