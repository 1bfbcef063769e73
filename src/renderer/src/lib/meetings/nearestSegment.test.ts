/*
 * Checks which turn a second falls in when timecodes are unordered, repeated or unreadable.
 */
import { expect, test } from 'vitest'
import { findNearestSegmentId } from './nearestSegment.ts'

// For 02:00, 00:10 and second 90, turn 0 is only the fallback until 00:10 replaces it.
test.each([
  [['00:10', '01:00', '02:00'], 90, '1'],
  [['00:10', '01:00', '02:00'], 60, '1'],
  [['00:10', '1:00:00'], 9999, '1'],
  [['—', '02:00', '01:00'], 10, '1'],
  [['02:00', '00:10', 'soon'], 90, '1'],
  [['00:10', '00:10', '00:05'], 20, '1'],
  [['—', ''], 10, null],
])('among turns at %j, second %d falls in turn %s', (timecodes, seconds, id) => {
  const segments = timecodes.map((tc, index) => ({ id: String(index), tc }))
  expect(findNearestSegmentId(segments, seconds)).toBe(id)
})
