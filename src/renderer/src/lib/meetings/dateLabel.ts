import type { ListedMeeting } from '@kelo/shared-types'

// A bare date is read as midnight in UTC, so it has to be written in UTC too.
const DAY_AND_MONTH = new Intl.DateTimeFormat('en', {
  day: 'numeric',
  month: 'long',
  timeZone: 'UTC',
})

/** A meeting's day and month in the interface language. The stored label is always Russian. */
export function dateLabelOf({ date, dateLabel }: ListedMeeting, language: string): string {
  const day = Date.parse(date)
  return language === 'en' && !Number.isNaN(day) ? DAY_AND_MONTH.format(day) : dateLabel
}
