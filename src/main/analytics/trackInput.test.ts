/*
 * Tries both bounds of the name, 1 and 64 characters against 0 and 65, and refuses extra keys.
 * `toStrictEqual` would also notice an added `params: undefined`.
 */
import { expect, test } from 'vitest'
import { parseTrackInput } from './trackInput.ts'

test.each([{ name: 'a' }, { name: 'a'.repeat(64), params: { kind: 'audio' } }])(
  'accepts %j',
  (input) => {
    expect(parseTrackInput(input)).toStrictEqual(input)
  },
)

test.each<[unknown]>([
  [null],
  ['name'],
  [[]],
  [{ name: '' }],
  [{ name: 7 }],
  [{ name: 'a'.repeat(65) }],
  [{ name: 'a', title: 'b' }],
])('refuses %j', (input) => {
  expect(() => parseTrackInput(input)).toThrow('Kelo IPC: trackEvent expects { name, params? }')
})
