/*
 * Sends values through `encodeFrame` and straight back through `decodeFrame`, and expects them
 * unchanged.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { decodeFrame, encodeFrame } from './wire.ts'

const across = (value: unknown) => decodeFrame(encodeFrame(value))

test('keeps what JSON would lose', () => {
  // `lookalike` is ordinary data that must not be taken for a binary marker, and `halfAnEmoji` is
  // a lone surrogate, which UTF-8 cannot carry.
  const message = {
    absent: undefined,
    nothing: null,
    tracks: [new Uint8Array([1, 2]).buffer, new Uint8Array([3]), new ArrayBuffer(0)],
    lookalike: ['buffer', 2],
    numbers: [Number.NaN, Number.POSITIVE_INFINITY],
    halfAnEmoji: '\ud83d',
  }

  // Unlike `toEqual`, the strict check notices when the key `absent` is dropped.
  expect(across(message)).toStrictEqual(message)
})

test('any JSON value comes back as it was', () => {
  fc.assert(
    fc.property(fc.json(), (text) => {
      // Comparing the texts also covers the order of keys.
      expect(JSON.stringify(across(JSON.parse(text)))).toBe(JSON.stringify(JSON.parse(text)))
    }),
  )
})

test('a function is refused', () => {
  expect(() => encodeFrame({ onDelta() {} })).toThrow('could not be cloned')
})
