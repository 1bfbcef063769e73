/*
 * Pins recencyDecay at exact halvings, and at strings that are no real date.
 */
import { expect, test } from 'vitest'
import { recencyDecay } from './recency.ts'

const NOW = Date.parse('2026-04-01T23:59:00Z')

// 1 January is 90 days before NOW, hence 0.5; its time of day is ignored.
test.each([
  ['2026-04-01', 1],
  ['2028-02-29', 1],
  ['2026-01-01T23:30:00', 0.5],
  ['2025-10-03', 0.25],
])('weighs %s as %s', (date, decay) => {
  expect(recencyDecay(date, NOW)).toBe(decay)
})

test.each([undefined, '', 'вчера', '2026-02-29', '2026-04-31', '2026-04-00', '2026-13-01'])(
  'gives no freshness to %j',
  (date) => {
    expect(recencyDecay(date, NOW)).toBe(0)
  },
)
