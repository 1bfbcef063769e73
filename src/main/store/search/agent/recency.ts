import { DAY_MS } from '../../../../shared/time.ts'

const RECENCY_HALF_LIFE_DAYS = 90

/** 1 for today or later, halving every 90 whole UTC days; 0 for anything that is no real date. */
export function recencyDecay(date: string | undefined, nowMs: number): number {
  const day = /^\d{4}-\d{2}-(\d{2})/.exec(date ?? '')
  if (!day) return 0
  const midnight = new Date(day[0])
  // The parser rolls 30 February over into March, and yields NaN for a month out of range.
  if (midnight.getUTCDate() !== Number(day[1])) return 0
  const age = Math.floor(nowMs / DAY_MS) - midnight.getTime() / DAY_MS
  return age <= 0 ? 1 : 2 ** (-age / RECENCY_HALF_LIFE_DAYS)
}
