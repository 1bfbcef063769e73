import { addDays, startOfWeekMonday } from '../../../../../shared/localDays.ts'
import { formatDate } from '../../../../../shared/meetings/meetingDate.ts'
import { DAY_MS } from '../../../../../shared/time.ts'

/** A local week that begins on Monday. All its dates are local midnights. */
export interface WeekRange {
  startLocal: Date
  /** The following Monday. */
  endLocal: Date
  days: Date[]
  /** "YYYY-MM-DD" of each day. */
  dayKeys: string[]
}

export function weekRange(instant: Date): WeekRange {
  const startLocal = startOfWeekMonday(instant)
  const days = Array.from({ length: 7 }, (_, index) => addDays(startLocal, index))
  return { startLocal, endLocal: addDays(startLocal, 7), days, dayKeys: days.map(formatDate) }
}

/** The Monday `weeks` weeks after the one of `instant`. */
export function addWeeks(instant: Date, weeks: number): Date {
  return addDays(startOfWeekMonday(instant), 7 * weeks)
}

/** A week belongs to the year that holds its Thursday. */
export function isoWeekNumber(monday: Date): number {
  const thursday = Date.UTC(monday.getFullYear(), monday.getMonth(), monday.getDate() + 3)
  const newYear = Date.UTC(new Date(thursday).getUTCFullYear(), 0)
  return Math.floor((thursday - newYear) / DAY_MS / 7) + 1
}
