/*
 * Feeds the recording watch reports from two fake pages, one paused and one idle, and checks which
 * phase wins.
 */
import { expect, test } from 'vitest'
import { createRecordingWatch } from './recordingWatch.ts'

test('a paused recording counts whichever page has it, for as long as that page is open', () => {
  const watch = createRecordingWatch()
  let isOpen = true
  const paused = { page: { isOpen: () => isOpen }, phase: 'paused', elapsedSec: 5 } as const
  const idle = { page: { isOpen: () => true }, phase: 'idle', elapsedSec: 0 } as const
  const isLatest = watch.untilNextRecording()

  watch.report(paused)
  expect(isLatest()).toBe(false)
  const isStillLatest = watch.untilNextRecording()
  watch.report(idle)
  watch.report(paused)
  watch.report(idle)
  // The second paused report comes from a page already held as capturing, so no new recording is
  // counted.
  expect([watch.phase(), isStillLatest()]).toEqual(['paused', true])

  isOpen = false
  expect(watch.phase()).toBe('idle')
})
