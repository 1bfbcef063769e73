/*
 * Checks the date fields in fixed time zones, at the edges of a day.
 */
import { expect, test, vi } from 'vitest'
import { dateGroup, formatDate, formatDateLabel, formatTime } from './meetingDate.ts'

test('writes the local day and the time range of a meeting that crosses midnight', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const start = new Date(2026, 0, 5, 23, 45)
  expect([formatDate(start), formatDateLabel(start), formatTime(start, 22)]).toEqual([
    '2026-01-05',
    '5 января',
    '23:45–00:07',
  ])
})

test.each([
  ['2026-03-30T00:05', 'Сегодня'],
  ['2026-03-29T00:05', 'Вчера'],
  ['2026-03-28T23:55', 'Ранее'],
  ['2026-03-31T09:00', 'Ранее'],
])('just after a day of 23 hours, %s is grouped as %s', (date, group) => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  // 29 March has 23 hours in Berlin, so 24 hours before 00:30 would be 23:30 on the 28th, and the
  // 29th would miss «Вчера».
  expect(dateGroup(new Date(date), new Date('2026-03-30T00:30'))).toBe(group)
})
