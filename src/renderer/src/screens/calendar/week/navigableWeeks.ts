import { CALENDAR_SYNC_WINDOW_DAYS } from '@kelo/validation'
import { addDays, startOfWeekMonday } from '../../../../../shared/localDays.ts'
import { addWeeks } from './weekRange.ts'

/** The Mondays of the first and the last week that the event cache covers. */
export interface NavigableWeeks {
  earliest: Date
  latest: Date
}

export function navigableWeeks(today: Date): NavigableWeeks {
  const { before, after } = CALENDAR_SYNC_WINDOW_DAYS
  return {
    earliest: startOfWeekMonday(addDays(today, -before)),
    latest: startOfWeekMonday(addDays(today, after)),
  }
}

/** The Monday of the instant's week, or of the nearest week that can be opened. */
export function clampWeek(instant: Date, { earliest, latest }: NavigableWeeks): Date {
  const monday = startOfWeekMonday(instant)
  if (monday < earliest) return earliest
  return monday > latest ? latest : monday
}

export function canGoPrev(shown: Date, { earliest }: NavigableWeeks): boolean {
  return startOfWeekMonday(shown) > earliest
}

export function canGoNext(shown: Date, { latest }: NavigableWeeks): boolean {
  return startOfWeekMonday(shown) < latest
}

export function stepWeek(shown: Date, weeks: number, range: NavigableWeeks): Date {
  return clampWeek(addWeeks(shown, weeks), range)
}

export function isWithinCalendarWindow(startMs: number, now = new Date()): boolean {
  const { earliest, latest } = navigableWeeks(now)
  const monday = startOfWeekMonday(new Date(startMs))
  return earliest <= monday && monday <= latest
}
