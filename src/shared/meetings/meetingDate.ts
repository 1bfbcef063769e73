// The date fields of a meeting, all in local time. They are stored, so they are always Russian.

import { addDays } from '../localDays.ts'
import { clockTime, MINUTE_MS, twoDigits } from '../time.ts'

const DAY_AND_MONTH = new Intl.DateTimeFormat('ru-RU', {
  day: 'numeric',
  month: 'long',
  timeZone: 'UTC',
})

/** "2026-06-10" */
export function formatDate(date: Date): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/** "10 июня" */
export function formatDateLabel(date: Date): string {
  // A formatter keeps the time zone it was made in, and the user may have travelled since.
  return DAY_AND_MONTH.format(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()))
}

/** "09:45–10:17" */
export function formatTime(start: Date, minutes: number): string {
  return `${clockTime(start)}–${clockTime(new Date(start.getTime() + minutes * MINUTE_MS))}`
}

export function dateGroup(date: Date, today = new Date()): 'Сегодня' | 'Вчера' | 'Ранее' {
  const yesterday = addDays(today, -1)
  const day = formatDate(date)
  if (day === formatDate(today)) return 'Сегодня'
  return day === formatDate(yesterday) ? 'Вчера' : 'Ранее'
}
