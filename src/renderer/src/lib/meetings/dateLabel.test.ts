/*
 * Checks that English labels are computed from the date, while Russian and an empty date fall back
 * to the stored label.
 */
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { dateLabelOf } from './dateLabel.ts'

test.each([
  ['ru', '2026-01-01', '1 января'],
  ['en', '2026-01-01', 'January 1'],
  ['en', '', '1 января'],
])('in %s, a meeting dated %j reads "%s"', (language, date, label) => {
  expect(dateLabelOf(aMeeting({ date, dateLabel: '1 января' }), language)).toBe(label)
})
