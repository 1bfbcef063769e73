import type { RecordingStatus } from '@kelo/validation'
import { createGeneration } from '../../shared/generation.ts'
import { createListeners } from '../../shared/listeners.ts'

/** What the main process itself answers for, once the tracks have reached it. */
interface OwnStops {
  isAnyUnderWay(): boolean
  discardAll(): void
}

const isCapturing = (status: RecordingStatus | null) =>
  status?.phase === 'recording' || status?.phase === 'paused'

/** The recording as the page last reported it, and the stops that no longer need the page. */
export function createRecordingWatch() {
  let stops: OwnStops | undefined
  const listeners = createListeners<[status: RecordingStatus, previous: RecordingStatus | null]>()
  const recordings = createGeneration()
  let latest: RecordingStatus | null = null

  return {
    latest: () => latest,
    /** The phase that a quit or an install goes by. A page that was reloaded reports "idle". */
    phase: () => (stops?.isAnyUnderWay() ? 'processing' : latest?.phase),
    /** Whether the only copy of a recording is still with the page, as it is until the tracks arrive. */
    isWithPage: () =>
      isCapturing(latest) || (latest?.phase === 'processing' && !stops?.isAnyUnderWay()),
    discardStops: () => stops?.discardAll(),
    watchStops(own: OwnStops): void {
      stops = own
    },

    /** Gives a check that holds until a recording begins. */
    untilNextRecording: recordings.current,

    onReport: listeners.add,
    report(status: RecordingStatus): void {
      const previous = latest
      latest = status
      if (isCapturing(status) && !isCapturing(previous)) recordings.next()
      listeners.emit(status, previous)
    },
  }
}

export type RecordingWatch = ReturnType<typeof createRecordingWatch>
