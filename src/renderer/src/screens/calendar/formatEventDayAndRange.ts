/*
 * Formats an event's day and clock range for display.
 */
import { clockTime, MINUTE_MS } from '../../../../shared/time.ts'

/** In local time: "20 сентября" and "15:30-16:30". */
export function formatEventDayAndRange(startMs: number, durationMin: number, lang: string) {
  const start = new Date(startMs)
  // An event of 60 minutes from 23:30 ends at 00:30, but `day` names only the day it starts.
  const end = new Date(startMs + durationMin * MINUTE_MS)
  return {
    day: start.toLocaleDateString(lang, { day: 'numeric', month: 'long' }),
    range: `${clockTime(start)}-${clockTime(end)}`,
  }
}
