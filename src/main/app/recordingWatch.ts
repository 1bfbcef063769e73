import type { RecordingStatus } from '@kelo/validation'
import { createListeners } from '../../shared/listeners.ts'

/** What the main process itself answers for, once the tracks have reached it. */
interface OwnStops {
  isAnyUnderWay(): boolean
  discardAll(): void
}

/** The recording as the page last reported it, and the stops that no longer need the page. */
export function createRecordingWatch() {
  let stops: OwnStops | undefined
  const listeners = createListeners<[status: RecordingStatus, previous: RecordingStatus | null]>()
  let latest: RecordingStatus | null = null

  return {
    latest: () => latest,
    /** The phase that a quit or an install goes by. A page that was reloaded reports "idle". */
    phase: () => (stops?.isAnyUnderWay() ? 'processing' : latest?.phase),
    discardStops: () => stops?.discardAll(),
    watchStops(own: OwnStops): void {
      stops = own
    },

    onReport: listeners.add,
    report(status: RecordingStatus): void {
      const previous = latest
      latest = status
      listeners.emit(status, previous)
    },
  }
}

export type RecordingWatch = ReturnType<typeof createRecordingWatch>
