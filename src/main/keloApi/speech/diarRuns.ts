// Diarization starts together with recognition, in the other worker, and is kept under the job's
// id. Once the page has the plain meeting, it asks for the speakers with that id and joins the run.

import type { DiarSegment } from '../../asr/records.ts'
import { DiarWorkerHost } from '../../asr/worker/diarHost.ts'
import type { ModelManager } from '../../models/modelManager.ts'
import type { Workers } from '../../shell/shell.ts'

const DIAR_RUN_UNCLAIMED_MS = 600_000

type ProgressSink = (fraction: number) => void

interface Run {
  segments: Promise<DiarSegment[]>
  /** Progress before the join is dropped. */
  onProgress?: ProgressSink
  meetingId?: string
  expiry?: NodeJS.Timeout
}

/** A run as the operation that started it sees it. */
export interface StartedRun {
  /** Recognition has produced this meeting; the run is dropped unless the page joins it in time. */
  armDiarRunExpiry(meetingId: string): void
  /** Resolves when the audio is no longer being read. */
  abandon(): Promise<void>
  /** Calls `remove`, which must not reject, when the audio has been read. Waits for no worker. */
  releaseAudio(remove: () => Promise<void>): Promise<void>
}

/** Without the model the meeting simply keeps its one speaker. */
export const NO_RUN: StartedRun = {
  armDiarRunExpiry() {},
  abandon: async () => {},
  releaseAudio: (remove) => remove(),
}

interface DiarRunDeps {
  workers: Workers
  models: Pick<ModelManager, 'resolvePaths' | 'recheck'>
}

export function createDiarRuns({ workers, models }: DiarRunDeps) {
  const unclaimed = new Map<string, Run>()
  const claimed = new Map<string, Run>()
  /** From a meeting to the job whose run it is waiting for. */
  const joinedJobs = new Map<string, string>()
  let host: DiarWorkerHost | undefined

  function getDiarHost(): DiarWorkerHost | undefined {
    const diarDir = models.resolvePaths()?.diarDir
    if (!diarDir) return undefined
    host ??= new DiarWorkerHost({ workers, diarDir, onWorkerFailed: models.recheck })
    return host
  }

  function takeDiarRun(jobId: string): Run | undefined {
    const run = unclaimed.get(jobId)
    unclaimed.delete(jobId)
    clearTimeout(run?.expiry)
    return run
  }

  /** Also stops a run that has been joined. */
  function abandonDiarRun(jobId: string): void {
    takeDiarRun(jobId)
    host?.cancel(jobId)
  }

  function startDiarRun(wavPath: string, jobId: string): StartedRun {
    const segments = getDiarHost()?.diarize(wavPath, { jobId }, (done) => run.onProgress?.(done))
    if (!segments) return NO_RUN
    const run: Run = { segments }
    unclaimed.set(jobId, run)
    // A failure concerns only whoever joins the run.
    const settled = Promise.allSettled([segments])

    return {
      armDiarRunExpiry(meetingId) {
        if (unclaimed.get(jobId) !== run) return
        run.meetingId = meetingId
        run.expiry = setTimeout(() => abandonDiarRun(jobId), DIAR_RUN_UNCLAIMED_MS).unref()
      },
      async abandon() {
        abandonDiarRun(jobId)
        await settled
      },
      releaseAudio: async (remove) => void settled.then(remove),
    }
  }

  return {
    startDiarRun,
    abandonDiarRun,
    isModelReady: () => models.resolvePaths() !== null,

    /**
     * Holds the job's run for `speakerTurns` while `work` lasts, and cancels it if `work` never got
     * that far. Nothing is done for a job whose run is gone.
     */
    withClaim<T>(jobId: string, work: () => Promise<T>): Promise<T> | undefined {
      const run = takeDiarRun(jobId)
      if (!run) return undefined
      claimed.set(jobId, run)
      return work().finally(() => {
        if (claimed.delete(jobId)) host?.cancel(jobId)
      })
    },

    /** The turns of the claimed run or else of a new one; none without the model. */
    async speakerTurns(
      { wavPath, meetingId, jobId = '' }: { wavPath: string; meetingId: string; jobId?: string },
      onProgress: ProgressSink,
    ): Promise<DiarSegment[] | undefined> {
      const run = claimed.get(jobId)
      if (!run) return getDiarHost()?.diarize(wavPath, { meetingId }, onProgress)

      claimed.delete(jobId)
      joinedJobs.set(meetingId, jobId)
      run.onProgress = onProgress
      return run.segments.finally(() => joinedJobs.delete(meetingId))
    },

    cancelForMeeting(meetingId: string): void {
      for (const [jobId, run] of unclaimed) {
        if (run.meetingId === meetingId) abandonDiarRun(jobId)
      }
      const joinedJob = joinedJobs.get(meetingId)
      if (joinedJob) host?.cancel(joinedJob)
      host?.cancel(meetingId)
    },

    dispose(): void {
      host?.dispose()
      for (const jobId of unclaimed.keys()) takeDiarRun(jobId)
      claimed.clear()
    },
  }
}
