/*
 * Checks that an empty string counts as unset, like undefined, so the last row falls through to
 * the development port.
 */
import { expect, test } from 'vitest'
import { resolveBaseUrl } from './baseUrl.ts'

test.each([
  ['https://env.test', 'https://build.test', 'https://env.test'],
  ['', 'https://build.test', 'https://build.test'],
  [undefined, '', 'http://127.0.0.1:3001'],
])('takes the first address that is set: %j, %j', (fromEnvironment, fromBuild, expected) => {
  expect(resolveBaseUrl(fromEnvironment, fromBuild)).toBe(expected)
})
