import { formatDate } from '../../../../shared/meetings/meetingDate.ts'

const WEEK_DAYS = 7

export const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** "15.10.2026" in every language. */
export const dottedDate = (date: Date) => formatDate(date).split('-').reverse().join('.')

/** The first day of the month that lies `offset` months from the one of `date`. */
export function monthOf(date: Date, offset = 0): Date {
  return new Date(date.getFullYear(), date.getMonth() + offset)
}

export function daysOf(month: Date): Date[] {
  const [year, index] = [month.getFullYear(), month.getMonth()]
  const length = new Date(year, index + 1, 0).getDate()
  return Array.from({ length }, (_, day) => new Date(year, index, day + 1))
}

/** From 1 for Monday to 7 for Sunday. */
export const weekdayColumn = (day: Date) => day.getDay() || WEEK_DAYS

export function monthLabel(month: Date, locale: string): string {
  // Asked for together with the year, the Russian name comes with a trailing "г.".
  return `${capitalized(month.toLocaleDateString(locale, { month: 'long' }))} ${month.getFullYear()}`
}

export function weekdayNames(locale: string): string[] {
  const monthFromMonday = new Date(2024, 0)
  return daysOf(monthFromMonday)
    .slice(0, WEEK_DAYS)
    .map((day) => capitalized(day.toLocaleDateString(locale, { weekday: 'short' })))
}

/** The instant of a local time of day, to the whole minute. */
export function instantOn(day: Date, hours: number, minutes: number): number {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes).getTime()
}
