import { classNames } from '@kelo/ui'
import { formatDate } from '../../../../../shared/meetings/meetingDate.ts'
import type { WeekRange } from '../week/weekRange.ts'

const SATURDAY_INDEX = 5

export interface DayColumn {
  key: string
  day: Date
  isToday: boolean
  /** The classes that tint the day's head, its all-day cell and its hours. */
  marks: string
}

export function dayColumns(week: WeekRange, now: Date): DayColumn[] {
  return week.days.map((day, index) => {
    const key = formatDate(day)
    const isToday = key === formatDate(now)
    const marks = classNames(index >= SATURDAY_INDEX && 'weekend', isToday && 'today')
    return { key, day, isToday, marks }
  })
}
