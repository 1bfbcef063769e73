/*
 * Fixes the clock at one local moment and checks both labels on each side of the minute, hour and
 * day limits.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/i18n.ts'
import { formatConversationAge, formatMessageTime } from './timeLabels.ts'

afterEach(() => vi.useRealTimers())

test.each([
  [-5, '09:10', 'только что'],
  [0.5, '09:04', 'только что'],
  [59, '08:06', '59 мин назад'],
  [60, '08:05', '1 ч назад'],
  [1439, '09:06', '23 ч назад'],
  [1440, '1 день назад', '1 д назад'],
  [7300, '5 дней назад', '5 д назад'],
])('after %d minutes a message reads "%s" and a chat "%s"', (minutes, message, chat) => {
  vi.setSystemTime(new Date(2026, 0, 20, 9, 5))
  // At 09:05, 1439 minutes back is 09:06 yesterday, still a clock time; one minute more makes it a
  // day.
  const then = Date.now() - minutes * 60_000
  const t = i18n.getFixedT('ru', 'agentPanel')
  expect([formatMessageTime(then, t), formatConversationAge(then, t)]).toEqual([message, chat])
})
