import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  getElapsedSec,
  getRecordingPauses,
  pauseTicking,
  resetElapsedSec,
  resumeTicking,
} from './recordingClock.ts'

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  pauseTicking()
  resetElapsedSec()
  vi.useRealTimers()
})

test('leaves pauses out, however often it is told to pause or resume', () => {
  resumeTicking()
  pass(5)
  pauseTicking()
  pass(1)
  pauseTicking()
  pass(1)
  expect(vi.getTimerCount()).toBe(0)
  resumeTicking()
  pass(2)
  resumeTicking()
  pass(1.999)

  expect([getElapsedSec(), vi.getTimerCount()]).toEqual([8, 1])
  expect(getRecordingPauses()).toEqual([{ atActiveMs: 5000, durationMs: 2000 }])
})

test('a reset keeps a running clock running, and forgets an open pause', () => {
  resumeTicking()
  pass(4)
  resetElapsedSec()
  pass(2)
  expect(getElapsedSec()).toBe(2)

  pauseTicking()
  resetElapsedSec()
  pass(5)
  resumeTicking()
  pass(3)
  expect([getElapsedSec(), getRecordingPauses()]).toEqual([3, []])
})
