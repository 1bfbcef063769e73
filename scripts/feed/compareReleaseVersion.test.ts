/*
 * Checks that a release may only follow a lower published version, compared by number: as text,
 * 1.10.0 would sort below 1.2.0.
 */
import { expect, test } from 'vitest'
import { isMonotonicRelease } from './compareReleaseVersion.ts'

// `1.2.3-beta` and ` 1.2.03` both read as 1, 2, 3, and an equal version is refused.
test.each([
  ['1.10.0', '1.2.0', true],
  ['2.0.0', '1.9.9', true],
  ['1.0.0', '1.0.1', false],
  ['1.2.3-beta', ' 1.2.03', false],
  ['anything', '', true],
])('%s may follow %j: %s', (candidate, published, allowed) => {
  expect(isMonotonicRelease(candidate, published)).toBe(allowed)
})

test('a version that cannot be read stops the gate', () => {
  expect(() => isMonotonicRelease('1.0.0', 'v1')).toThrow('not a valid X.Y.Z version: "v1"')
})
