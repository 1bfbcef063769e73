/*
 * Checks on a fake clock that sentences expire one by one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { say, speech } from './speech.ts'

afterEach(() => void vi.useRealTimers())

test('each sentence leaves the page soon after it was said', () => {
  vi.useFakeTimers()
  const texts = () => speech.get().sentences.map(({ text }) => text)
  for (const text of ['a', 'b', 'c', 'd']) say(text)
  expect(texts()).toEqual(['a', 'b', 'c', 'd'])
  // At 10 s the first four are gone; "e", said at 5 s, has 5 s left.
  vi.advanceTimersByTime(5000)
  say('e')
  vi.advanceTimersByTime(5000)
  expect(texts()).toEqual(['e'])
})
