import type { TFunction } from 'i18next'
import { clockTime, DAY_MS, HOUR_MS, MINUTE_MS } from '../../../../shared/time.ts'

/** The time of day for a message of the last 24 hours, and after that its age in days. */
export function formatMessageTime(createdAt: number, t: TFunction<'agentPanel'>): string {
  const age = Date.now() - createdAt
  if (age >= DAY_MS) return t('daysAgo', { count: Math.floor(age / DAY_MS) })
  return clockTime(new Date(createdAt))
}

export function formatConversationAge(updatedAt: number, t: TFunction<'agentPanel'>): string {
  const age = Date.now() - updatedAt
  if (age < MINUTE_MS) return t('updated.justNow')
  if (age < HOUR_MS) return t('updated.minutes', { n: Math.floor(age / MINUTE_MS) })
  if (age < DAY_MS) return t('updated.hours', { n: Math.floor(age / HOUR_MS) })
  return t('updated.days', { n: Math.floor(age / DAY_MS) })
}
