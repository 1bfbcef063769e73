import { expect, test } from 'vitest'
import { estimateNoteDurationSec } from './textDuration.ts'

test.each([
  ['white space alone', ' \n\t', 0],
  ['150 words', 'слово  \n'.repeat(75) + 'да '.repeat(75), 60],
  ['a text without spaces', '字'.repeat(2400), 120],
])('estimates %s', (_, text, seconds) => {
  expect(estimateNoteDurationSec(text)).toBe(seconds)
})
