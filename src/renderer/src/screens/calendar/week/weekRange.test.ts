/*
 * Checks the week arithmetic in zones with and without clock changes, then the limits of
 * navigation and the wording of a week's heading. The ranges are built from local midnights, so
 * their real length varies while the seven days do not. Navigation compares Mondays and therefore
 * opens or refuses whole weeks.
 */
import { expect, test, vi } from 'vitest'
import { formatDate } from '../../../../../shared/meetings/meetingDate.ts'
import { formatRange } from '../toolbar/formatRange.ts'
import {
  canGoNext,
  canGoPrev,
  clampWeek,
  isWithinCalendarWindow,
  navigableWeeks,
  stepWeek,
} from './navigableWeeks.ts'
import { addWeeks, isoWeekNumber, weekRange } from './weekRange.ts'

const noon = (day: string) => new Date(`${day}T12:00`)

// A spring change makes the week 167 hours long and an autumn one 169. The week number hangs on
// the Thursday: the week of 31 December 2024 has 2 January 2025 as its Thursday and is week 1.
test.each([
  ['Asia/Omsk', '2026-09-20', '2026-09-14', '2026-09-20', 168, 38],
  ['Asia/Omsk', '2026-09-21', '2026-09-21', '2026-09-27', 168, 39],
  ['Asia/Omsk', '2026-12-31', '2026-12-28', '2027-01-03', 168, 53],
  ['Asia/Omsk', '2024-12-31', '2024-12-30', '2025-01-05', 168, 1],
  ['America/New_York', '2026-03-08', '2026-03-02', '2026-03-08', 167, 10],
  ['America/New_York', '2026-11-01', '2026-10-26', '2026-11-01', 169, 44],
  ['Europe/Berlin', '2026-03-29', '2026-03-23', '2026-03-29', 167, 13],
  ['Europe/Berlin', '2026-10-25', '2026-10-19', '2026-10-25', 169, 43],
])('in %s the week of %s runs from %s to %s, %i hours', (zone, day, first, last, hours, number) => {
  vi.stubEnv('TZ', zone)
  const { startLocal, endLocal, days, dayKeys } = weekRange(noon(day))

  expect([dayKeys[0], dayKeys[6], new Set(dayKeys).size]).toEqual([first, last, 7])
  expect((endLocal.getTime() - startLocal.getTime()) / 3_600_000).toBe(hours)
  expect(days.map((midnight) => midnight.getHours())).toEqual([0, 0, 0, 0, 0, 0, 0])
  expect(isoWeekNumber(startLocal)).toBe(number)
})

// A step counts calendar days, not hours: 168 hours after midnight on 2 March would be 01:00 on 9
// March, because the clock goes forward on the 8th.
test('a step across a clock change lands on midnight', () => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(addWeeks(noon('2026-03-04'), 1)).toEqual(new Date('2026-03-09T00:00'))
  expect(addWeeks(noon('2026-03-09'), -2)).toEqual(new Date('2026-02-23T00:00'))
})

test('navigation keeps to the whole weeks that the cache covers', () => {
  const today = noon('2026-09-20')
  const range = navigableWeeks(today)
  const { earliest, latest } = range

  expect([earliest, latest].map(formatDate)).toEqual(['2026-08-17', '2026-12-14'])
  expect([canGoPrev(earliest, range), canGoNext(earliest, range)]).toEqual([false, true])
  expect([canGoPrev(latest, range), canGoNext(latest, range)]).toEqual([true, false])
  expect([clampWeek(noon('2020-01-01'), range), stepWeek(latest, 1, range)]).toEqual([
    earliest,
    latest,
  ])

  // The last minute of Sunday 20 December still belongs to the Monday of the 14th, which is the
  // latest one. The text 'never' gives NaN, and no comparison with an invalid date holds, so it
  // counts as outside.
  const starts = ['08-16T23:59', '08-17T00:00', '12-20T23:59', '12-21T00:00', 'never']
  const inside = starts.map((start) => isWithinCalendarWindow(Date.parse(`2026-${start}`), today))
  expect(inside).toEqual([false, true, true, false, false])
})

test.each([
  ['2026-09-14', 'ru-RU', 'Сентябрь 2026', '14 - 20'],
  ['2026-09-28', 'ru-RU', 'Сентябрь - Октябрь 2026', '28 сент. - 4 окт.'],
  ['2026-12-28', 'en-US', 'December 2026 - January 2027', '28 Dec - 3 Jan'],
])('the week of %s is named in %s "%s", "%s"', (monday, locale, month, range) => {
  expect(formatRange(noon(monday), locale)).toEqual({ month, range })
})
