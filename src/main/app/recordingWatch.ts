import type { RecordingStatus } from '@kelo/validation'
import { createGeneration } from '../../shared/generation.ts'
import { createListeners } from '../../shared/listeners.ts'
import type { RecordingReport } from '../ipc/recording.ts'
import { isDataAtRisk } from '../quit/decisions.ts'
import type { OpenPage } from '../shell/shell.ts'

/** What the main process itself answers for, once the tracks have reached it. */
interface OwnStops {
  isAnyUnderWay(): boolean
  discardAll(): void
}

const isCapturing = (status: RecordingStatus | null | undefined) =>
  status?.phase === 'recording' || status?.phase === 'paused'

/** The recording as its page last reported it, and the stops that no longer need the page. */
export function createRecordingWatch() {
  let stops: OwnStops | undefined
  const listeners = createListeners<[status: RecordingStatus, previous: RecordingStatus | null]>()
  const recordings = createGeneration()
  /** Of each open page, the one that was heard last coming last. */
  const reports = new Map<OpenPage | undefined, RecordingStatus>()

  /** Another page's "idle" says nothing of a recording that is paused, and so reports nothing. */
  function latest(): RecordingStatus | null {
    for (const page of reports.keys()) if (page?.isOpen() === false) reports.delete(page)
    const statuses = [...reports.values()]
    const atRisk = statuses.findLast(({ phase }) => isDataAtRisk(phase))
    return statuses.findLast(isCapturing) ?? atRisk ?? statuses.at(-1) ?? null
  }

  return {
    latest,
    /** The phase that a quit or an install goes by. A page that was reloaded reports "idle". */
    phase: () => (stops?.isAnyUnderWay() ? 'processing' : latest()?.phase),
    /** Whether the only copy of a recording is still with the page, as it is until the tracks arrive. */
    isWithPage: () =>
      isCapturing(latest()) || (latest()?.phase === 'processing' && !stops?.isAnyUnderWay()),
    discardStops: () => stops?.discardAll(),
    watchStops(own: OwnStops): void {
      stops = own
    },

    /** Gives a check that holds until a recording begins. */
    untilNextRecording: recordings.current,

    onReport: listeners.add,
    report({ page, ...status }: RecordingReport): void {
      const previous = latest()
      if (isCapturing(status) && !isCapturing(reports.get(page))) recordings.next()
      reports.delete(page)
      reports.set(page, status)
      listeners.emit(latest() ?? status, previous)
    },
    /** A crashed page can report nothing more. */
    forgetPages(): void {
      const previous = latest()
      reports.clear()
      listeners.emit({ phase: 'idle', elapsedSec: 0 }, previous)
    },
  }
}

export type RecordingWatch = ReturnType<typeof createRecordingWatch>
