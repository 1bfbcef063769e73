/*
 * Asks each reporter twice: only the first call says true, and using up one leaves the other
 * untouched.
 */
import { expect, test } from 'vitest'
import { createRestoreReports } from './restoreReports.ts'

test('lets each report through once', () => {
  const {
    shouldReportAuthRestoreTimeout: timeout,
    shouldReportAuthRestoreUnavailable: unavailable,
  } = createRestoreReports()
  expect([timeout(), timeout(), unavailable(), unavailable()]).toEqual([true, false, true, false])
})
