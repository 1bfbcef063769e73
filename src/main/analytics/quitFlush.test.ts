/*
 * Each row after the first changes one field of a quit that would flush, which shows that this
 * field alone lets the quit proceed. The other test makes `shutdown` reject: the call must still
 * return normally and leave no unhandled rejection.
 */
import { expect, test, vi } from 'vitest'
import { analyticsQuitFlushDecision, fireAnalyticsQuitFlush } from './quitFlush.ts'

test.each([
  [{}, 'flush'],
  [{ guard: 'confirm' }, 'proceed'],
  [{ updateQuitApproved: true }, 'proceed'],
  [{ alreadyFlushed: true }, 'proceed'],
  [{ hasPending: false }, 'proceed'],
] as const)('a quit with %j decides to %s', (state, decision) => {
  const usual = { updateQuitApproved: false, alreadyFlushed: false, hasPending: true }
  expect(analyticsQuitFlushDecision({ guard: 'quit', ...usual, ...state })).toBe(decision)
})

test('starts the last send at once, and leaves no failure unhandled', () => {
  const started = vi.fn()
  fireAnalyticsQuitFlush({
    async shutdown(timeoutMs) {
      started(timeoutMs)
      throw new Error('offline')
    },
  })
  expect(started).toHaveBeenCalledWith(1500)
})
