import { DAY_MS } from '../../../../shared/time.ts'
import { i18n } from '../../i18n/i18n.ts'
import { allDaySpan } from './week/layoutAllDay.ts'
import type { Interval } from './week/time.ts'

/** An event may have come without a title. */
export const eventTitle = (title: string | undefined) =>
  title || i18n.t('meetingDetail:calendarLink.untitledEvent')

/** "среда, 16 сентября" */
export function formatLongDay(day: Date, locale: string, timeZone?: 'UTC'): string {
  return day.toLocaleDateString(locale, {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    timeZone,
  })
}

/** "среда, 16 сентября · 10:00 - 10:30" */
export function formatDayAndTimes({ startUtc, endUtc }: Interval, locale: string): string {
  const [start, end] = [startUtc, endUtc].map((instant) =>
    new Date(instant).toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit' }),
  )
  return `${formatLongDay(new Date(startUtc), locale)} · ${start} - ${end}`
}

/** The date of an all-day event, or its first and last one. */
export function formatAllDayDates(event: Interval, locale: string): string {
  const { first, last } = allDaySpan(event)
  const days = first === last ? [first] : [first, last]
  return days.map((day) => formatLongDay(new Date(day * DAY_MS), locale, 'UTC')).join(' - ')
}
