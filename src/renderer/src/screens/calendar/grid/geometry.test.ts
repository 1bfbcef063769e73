/*
 * Pins the line counts of block labels and the colour slots of calendars.
 */
import { expect, test } from 'vitest'
import { calSlot } from '../calSlot.ts'
import { blockLines } from './geometry.ts'

test('a label has as many lines as fit, and always one', () => {
  // 48 px gives floor(44 / 15) = 2 lines; 16 px gives 0, raised to 1.
  expect([16, 32, 48, 96].map((height) => blockLines(height))).toEqual([1, 1, 2, 6])
  expect(blockLines(96, 1)).toBe(5)
})

test('a calendar keeps its colour, also when its hash is the lowest 32-bit number', () => {
  expect(['', 'c', 'c1', 'c2', 'polygenelubricants'].map(calSlot)).toEqual([1, 4, 5, 6, 3])
})
