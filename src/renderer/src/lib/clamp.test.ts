/*
 * Covers the bounds of a participant count and the tidying of a title.
 */
import { expect, test } from 'vitest'
import { clampParticipants, clampRecordingTitle } from './clamp.ts'

test('a count of participants is a whole number from 1 to 8', () => {
  expect([-3, 0.4, 2.5, 9, Number.NaN].map(clampParticipants)).toEqual([1, 1, 3, 8, 1])
})

test('a title becomes one line that fits, and no character is cut in two', () => {
  expect(clampRecordingTitle(' a\r\n\u2028b\u0085')).toBe('a b')
  // The emoji is dropped whole, and the space left before it is trimmed.
  expect(clampRecordingTitle(`  ${'A'.repeat(198)} 🙂`)).toBe('A'.repeat(198))
})
