/*
 * Pins how tokensToWords groups tokens and derives times, using a hand-made result instead of a
 * model.
 */
import { expect, test } from 'vitest'
import { tokensToWords } from './decode.ts'

const RESULT = {
  text: 'Она типа привязана,',
  tokens: ['О', 'на', ' ти', 'па', ' при', 'вязана', ','],
  timestamps: [1, 2, 3, 4, 5, 6, 7],
  durations: Array<number>(7).fill(0.5),
  words: [],
}

test('joins tokens into words and shifts both of their bounds by the offset, once', () => {
  expect(tokensToWords(RESULT, 30)).toEqual([
    { text: 'Она', startSec: 31, endSec: 32.5 },
    { text: 'типа', startSec: 33, endSec: 34.5 },
    { text: 'привязана,', startSec: 35, endSec: 37.5 },
  ])
})

// Index 7 is past the last token, so its slice is empty and dropped. Without durations a word ends
// where its last token starts: 4 and 7.
test("prefers the recognizer's own word starts, and skips those that name no token", () => {
  const words = tokensToWords({ ...RESULT, durations: undefined, words: [0, 4, 7] }, 0)
  expect(words).toEqual([
    { text: 'Она типа', startSec: 1, endSec: 4 },
    { text: 'привязана,', startSec: 5, endSec: 7 },
  ])
})
