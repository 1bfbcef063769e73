/*
 * Checks that an accepted context comes back unchanged, and that an unsupported architecture, a
 * missing version or a reader that throws gives null, not an error.
 */
import { expect, test } from 'vitest'
import { readAnalyticsContext } from './analyticsContext.ts'

const mac = { appVersion: '1.2.0', os: 'darwin', osVersion: '15.1.1', arch: 'arm64' }

test('gives a whole context or none', () => {
  expect(readAnalyticsContext(() => mac)).toEqual(mac)
  expect(readAnalyticsContext(() => ({ ...mac, arch: 'ia32' }))).toBeNull()
  expect(readAnalyticsContext(() => ({ ...mac, osVersion: undefined }))).toBeNull()
  expect(
    readAnalyticsContext(() => {
      throw new Error('no such query')
    }),
  ).toBeNull()
})
