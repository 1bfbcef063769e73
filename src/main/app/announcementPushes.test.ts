/*
 * Feeds a scripted run of recording reports through a real recording watch and notes at which
 * second each one makes the window push. The window and other event sources are stubs, so phase
 * changes are the sole cause of a push.
 */
import { expect, test, vi } from 'vitest'
import { pushAnnouncementInvalidations } from './announcementPushes.ts'
import { createRecordingWatch } from './recordingWatch.ts'

test('a recording takes the announcements down when it starts, pauses or resumes, not every second', () => {
  const recording = createRecordingWatch()
  const pushedAt: unknown[] = []
  pushAnnouncementInvalidations(
    {
      shell: { lifecycle: { onAboutToQuit: vi.fn() } },
      nativeDialogs: { subscribeNativeDialogs: vi.fn() },
      window: { push: () => pushedAt.push(recording.latest()?.elapsedSec) },
      recording,
    },
    { onAnnouncementsChange: vi.fn() },
  )

  // Index doubles as the elapsed second: 2 repeats 'recording', while 0 and 5 change to phases
  // that do not count, which leaves 1, 3 and 4.
  const phases = ['idle', 'recording', 'recording', 'paused', 'recording', 'processing'] as const
  for (const [elapsedSec, phase] of phases.entries()) recording.report({ phase, elapsedSec })

  expect(pushedAt).toEqual([1, 3, 4])
})
