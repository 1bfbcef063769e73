import type { TFunction } from 'i18next'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const DAY_MS = 24 * HOUR_MS

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The time of day for a message of the last 24 hours, and after that its age in days. */
export function formatMessageTime(createdAt: number, t: TFunction<'agentPanel'>): string {
  const age = Date.now() - createdAt
  if (age >= DAY_MS) return t('daysAgo', { count: Math.floor(age / DAY_MS) })
  const sent = new Date(createdAt)
  return `${twoDigits(sent.getHours())}:${twoDigits(sent.getMinutes())}`
}

export function formatConversationAge(updatedAt: number, t: TFunction<'agentPanel'>): string {
  const age = Date.now() - updatedAt
  if (age < MINUTE_MS) return t('updated.justNow')
  if (age < HOUR_MS) return t('updated.minutes', { n: Math.floor(age / MINUTE_MS) })
  if (age < DAY_MS) return t('updated.hours', { n: Math.floor(age / HOUR_MS) })
  return t('updated.days', { n: Math.floor(age / DAY_MS) })
}
