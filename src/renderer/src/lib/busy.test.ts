/*
 * Checks under fake timers that success and failure are both held back for the default 400 ms.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { atLeast } from './busy.ts'

test('a quick failure is held back as long as a quick success', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const outcomes: unknown[] = []
  void atLeast(Promise.resolve('done')).then((value) => outcomes.push(value))
  atLeast(Promise.reject('refused')).catch((reason) => outcomes.push(reason))

  await vi.advanceTimersByTimeAsync(399)
  // Both promises had settled from the start, so only the minimum is holding them.
  expect(outcomes).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(outcomes).toEqual(['done', 'refused'])
})
