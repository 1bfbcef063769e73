import { expect, test } from 'vitest'
import { interpolateTc, parseTc } from './timecode.ts'

test.each([
  ['01:05', 65],
  [' 1:01:01 ', 3661],
  ['1:2', 62],
  ['60:00', null],
  ['00:60', null],
  ['1:2:3:4', null],
  ['-1:00', null],
  ['—', null],
])('reads "%s" as %s seconds', (tc, seconds) => {
  expect(parseTc(tc)).toBe(seconds)
})

test.each([
  ['00:05', null, 0.5, 1920, '16:02'],
  ['00:01', '00:05', 1, undefined, '00:04'],
  ['00:01', '00:05', Number.NaN, undefined, '00:01'],
  ['0:5', null, 0.5, undefined, '0:5'],
  ['00:05', '—', 0.5, 1920, '00:05'],
  ['00:05', '00:05', 0.5, undefined, '00:05'],
])('estimates from %s to %s at %s, ending at %s, as %s', (start, next, ratio, end, tc) => {
  expect(interpolateTc(start, next, ratio, end)).toBe(tc)
})
