/*
 * Checks how all-day events become bars: their dates in several time zones, their packing into
 * rows, and the cap.
 */
import { expect, test, vi } from 'vitest'
import { anOccurrence } from '../../../../../../test/support/builders.ts'
import { formatAllDayDates } from '../formats.ts'
import { layoutAllDay } from './layoutAllDay.ts'
import { weekRange } from './weekRange.ts'

/** From one date of September up to another, which is not included. */
const allDay = (from: number, until: number, eventId = `${from}-${until}`) =>
  anOccurrence(`2026-09-${from}`, `2026-09-${until}`, { eventId })

/**
 * The week is Monday 14 to Sunday 20 September, so column 2 is the 16th.
 */
const layOut = (...events: ReturnType<typeof allDay>[]) =>
  layoutAllDay(events, weekRange(new Date('2026-09-16T12:00')).dayKeys)

test.each(['America/Los_Angeles', 'Asia/Omsk', 'Pacific/Kiritimati'])(
  'in %s an all-day event keeps its own dates',
  (zone) => {
    // The zones lie on both sides of UTC, where a local reading of a UTC midnight can give another
    // date.
    vi.stubEnv('TZ', zone)
    const columns = (from: number, until: number) =>
      layOut(allDay(from, until)).bars.flatMap(({ startCol, endCol }) => [startCol, endCol])

    // An end on or before the start still leaves one day.
    for (const until of [17, 16, 10]) expect(columns(16, until)).toEqual([2, 2])
    expect(columns(15, 18)).toEqual([1, 3])
    // Cut to the week at both sides.
    expect(columns(10, 25)).toEqual([0, 6])
    // The 14th is an excluded end, so the first event stops on Sunday the 13th.
    expect([columns(10, 14), columns(21, 22)]).toEqual([[], []])
    expect(formatAllDayDates(allDay(21, 22), 'en-US')).toBe('Monday, September 21')
    expect(formatAllDayDates(allDay(21, 24), 'ru-RU')).toBe(
      'понедельник, 21 сентября - среда, 23 сентября',
    )
  },
)

test('a bar follows another in its row from the next day on', () => {
  // The longer bar from the 14th goes first and holds row 0 through the 16th, which sends 16-17 to
  // row 1; row 0 is free again on the 17th.
  const { bars } = layOut(allDay(17, 18), allDay(16, 17), allDay(14, 15), allDay(14, 17))
  const rows = bars.map(({ event, row }) => `${event.eventId} ${row}`)
  expect(rows).toEqual(['14-17 0', '14-15 1', '16-17 1', '17-18 0'])
})

test('bars beyond the twentieth are only counted', () => {
  const { bars, hiddenCount } = layOut(
    ...Array.from({ length: 25 }, (_, i) => allDay(16, 17, `${i}`)),
  )
  expect([bars.length, hiddenCount]).toEqual([20, 5])
})
