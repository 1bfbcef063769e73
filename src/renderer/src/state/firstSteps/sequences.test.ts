/*
 * Works through sample cases for three rules of the step table: what a press leads to, where a
 * chain begins, and which counter is shown.
 */
import { expect, test } from 'vitest'
import { advanceDecision, chainStart, shownStep } from './sequences.ts'

test.each([
  ['calendar', 'library', { kind: 'pending', next: 'calendar-menu', screen: 'calendar' }],
  ['calendar', 'calendar', { kind: 'now', next: 'calendar-menu' }],
  ['templates-settings', 'search', { kind: 'deferred', next: 'templates-tab' }],
  ['record', 'library', { kind: 'none' }],
] as const)('a press of %s on %s decides %o', (key, screen, decision) => {
  expect(advanceDecision(key, screen)).toEqual(decision)
})

test.each([
  ['calendar', 'calendar', false, 'calendar-menu'],
  ['calendar', 'library', true, 'calendar'],
  ['agent', 'library', true, 'agent-questions'],
  ['agent', 'library', false, 'agent'],
  ['support', 'library', false, 'support'],
] as const)('%s on %s, agent open: %s, starts at %s', (chain, screen, agentOpen, first) => {
  expect(chainStart(chain, screen, agentOpen)).toBe(first)
})

// Begun at `calendar-menu`, step 2 of 2 loses the one step before it and counts as 1 of 1. A first
// step from another chain skips nothing, so `record-stop` stays 2 of 2.
test.each([
  ['calendar-menu', 'calendar', 2, 2],
  ['calendar-menu', 'calendar-menu', 1, 1],
  ['support-more', null, 2, 3],
  ['record-stop', 'calendar-menu', 2, 2],
] as const)('%s in a sequence begun at %s counts %i of %i', (key, first, n, total) => {
  expect(shownStep(key, first)).toEqual({ n, total })
})
