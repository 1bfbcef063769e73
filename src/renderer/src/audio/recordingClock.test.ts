/*
 * Drives the recording clock with fake timers, through plain time, pauses, a simulated sleep and
 * resets. The clock's state lives in its module, so each test inherits it and the clean-up has to
 * put it back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createCaptureTime } from './captureTime.ts'
import {
  followTime,
  getElapsedSec,
  getRecordingPauses,
  pauseTicking,
  resetElapsedSec,
  resumeTicking,
} from './recordingClock.ts'

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Pausing comes first, because the time source may only be exchanged while the clock stands
  // still.
  pauseTicking()
  resetElapsedSec()
  followTime(() => performance.now())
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

  // 5 s before the pause and 3.999 s after it make 8.999, floored to 8. The repeated calls neither
  // move the pause's start nor add a second timer.
  expect([getElapsedSec(), vi.getTimerCount()]).toEqual([8, 1])
  expect(getRecordingPauses()).toEqual([{ atActiveMs: 5000, durationMs: 2000 }])
})

test('leaves out a sleep, and loses nothing while the page is throttled', () => {
  const ticking = performance.now.bind(performance)
  let jumpMs = 0
  vi.spyOn(performance, 'now').mockImplementation(() => ticking() + jumpMs)
  const stats = { deliveredFramesDuration: 500 }
  const silentLoopback = { stats: { deliveredFramesDuration: 0 } }
  followTime(createCaptureTime([silentLoopback, { stats }] as MediaStreamTrack[]))

  resumeTicking()
  pass(1)
  jumpMs += 60_000
  stats.deliveredFramesDuration += 61_000
  expect(getElapsedSec()).toBe(61)

  jumpMs += 5 * 3_600_000
  // Five hours passed but only 40 ms of sound arrived, so the smaller figure counts: 61.04 s still
  // shows 61.
  stats.deliveredFramesDuration += 40
  expect(getElapsedSec()).toBe(61)
  pass(2)
  expect(getElapsedSec()).toBe(63)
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
