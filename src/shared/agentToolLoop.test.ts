/*
 * Checks when the agent's tool loop stops and which context the next round gets.
 */
import { expect, test } from 'vitest'
import { nextToolLoopAction } from './agentToolLoop.ts'

// Round 2 may still ask again, round 3 may not. Empty search text keeps the context already sent.
test.each([
  [0, 'answer', 'found', { action: 'final' }],
  [2, 'toolCalls', 'found', { action: 'ask-again', updatedContext: 'found' }],
  [0, 'toolCalls', '', { action: 'ask-again', updatedContext: 'sent' }],
  [3, 'toolCalls', 'found', { action: 'final' }],
] as const)('after round %i with %s and the search text %j', (round, kind, found, next) => {
  expect(nextToolLoopAction(round, { kind }, found, 'sent')).toEqual(next)
})
