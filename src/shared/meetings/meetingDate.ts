// The date fields of a meeting, all in local time. They are stored, so they are always Russian.

const MINUTE_MS = 60_000
const DAY_AND_MONTH = new Intl.DateTimeFormat('ru-RU', {
  day: 'numeric',
  month: 'long',
  timeZone: 'UTC',
})

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The local time of day as "HH:MM". */
export const clockTime = (date: Date) =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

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
  // By the calendar, since a day with a daylight-saving change does not last 24 hours.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  const day = formatDate(date)
  if (day === formatDate(today)) return 'Сегодня'
  return day === formatDate(yesterday) ? 'Вчера' : 'Ранее'
}
