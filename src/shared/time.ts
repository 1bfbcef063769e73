export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
/** A span, or a date in UTC. A local day can be an hour shorter or longer: see `addDays`. */
export const DAY_MS = 24 * HOUR_MS

export const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The local time of day as "HH:MM". */
export function clockTime(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}
