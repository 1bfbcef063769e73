/*
 * Checks, as tables of cases, which state the share button takes for a meeting and how its last
 * share is told.
 */
import type { Meeting } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { lastShareOf, shareButtonState } from './rules.ts'

const summary = (summaryMd: string) => ({ summaryGenerated: true, summaryMd })

// The fourth row lacks both event and text and expects `noText`, which fixes the order of the two
// checks. The last one shows that a summary of blanks counts as no text.
test.each<[string, Partial<Meeting>]>([
  ['ready', {}],
  ['ready', { kind: 'note', ...summary('Итоги') }],
  ['noEvent', { calendarEventId: undefined }],
  ['noText', { calendarEventId: undefined, segments: [] }],
  ['noText', { transcriptStatus: 'error' }],
  ['noText', { kind: 'note', ...summary(' \n') }],
])('the button is %s for %j, and always open to a guest', (state, changes) => {
  // Each meeting starts with an event, so a row names only what differs.
  const meeting = aMeeting({ calendarEventId: 'e1', ...changes })
  expect([false, true].map((isGuest) => shareButtonState(meeting, isGuest))).toEqual([
    state,
    'guest',
  ])
})

// An unreadable date leaves an empty text but keeps the count, whereas a count of 0 means no share
// at all.
test.each([
  ['ru', '2026-10-19T12:00', 5, { date: '19 окт', count: 5 }],
  ['en', '2026-10-19T12:00', 1, { date: 'Oct 19', count: 1 }],
  ['ru', 'nope', 1, { date: '', count: 1 }],
  ['ru', '2026-10-19T12:00', 0, null],
])('tells the last share in %s: %s, %i', (language, lastSharedAt, lastSharedCount, told) => {
  expect(lastShareOf(aMeeting({ lastSharedAt, lastSharedCount }), language)).toEqual(told)
})
