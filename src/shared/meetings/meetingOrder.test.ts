/*
 * Checks each tie-break of the meeting order with one list.
 */
import { expect, test } from 'vitest'
import { compareMeetingsByRecency } from './meetingOrder.ts'

test('orders by day, then by time, then by id, with an untimed document last in its day', () => {
  const newestFirst = [
    { id: 'm1', date: '2026-07-17', time: '08:00–08:30' },
    { id: 'm2', date: '2026-07-16', time: '18:00–18:30' },
    { id: 'm4', date: '2026-07-16', time: '09:00–09:30' },
    { id: 'm3', date: '2026-07-16', time: '09:00–09:30' },
    { id: 'note5', date: '2026-07-16', time: '' },
  ]
  // Sorting starts from the exact reverse, and `toReversed` copies, so the expected list stays
  // intact.
  expect(newestFirst.toReversed().sort(compareMeetingsByRecency)).toEqual(newestFirst)
})
