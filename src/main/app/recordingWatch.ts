import type { RecordingStatus } from '@kelo/validation'
import { createListeners } from '../../shared/listeners.ts'

/** The recording as the page last reported it. Capture runs there, so this is all that we know. */
export function createRecordingWatch() {
  const listeners = createListeners<[status: RecordingStatus, previous: RecordingStatus | null]>()
  let latest: RecordingStatus | null = null

  return {
    latest: () => latest,
    onReport: listeners.add,
    report(status: RecordingStatus): void {
      const previous = latest
      latest = status
      listeners.emit(status, previous)
    },
  }
}

export type RecordingWatch = ReturnType<typeof createRecordingWatch>
