import { MODELS_MISSING_MSG } from '@kelo/shared-types'
import { AsrWorkerHost } from '../../asr/worker/asrHost.ts'
import type { ModelManager } from '../../models/modelManager.ts'
import type { Workers } from '../../shell/shell.ts'
import { createAbortTracker } from '../abortTracker.ts'
import { createDiarRuns } from './diarRuns.ts'

interface SpeechJobDeps {
  workers: Workers
  models: Pick<ModelManager, 'resolvePaths' | 'recheck'>
  correctionCsv: string
}

interface DeferredJob {
  meetingId: string
  cancelRequested: boolean
}

/** Knows all the speech work in flight, so that each cancel reaches its own jobs and no others. */
export function createSpeechJobs({ workers, models, correctionCsv }: SpeechJobDeps) {
  const diarRuns = createDiarRuns({ workers, models })
  const decodes = createAbortTracker()
  const deferredJobs = new Map<string, DeferredJob>()
  const cancelledJobs = new Set<string>()
  let recognizer: AsrWorkerHost | undefined

  function cancelDeferred(jobId: string): void {
    const job = deferredJobs.get(jobId)
    if (!job) return
    job.cancelRequested = true
    recognizer?.cancelJobId(jobId)
  }

  function cancelDiarization(meetingId: string): void {
    diarRuns.cancelForMeeting(meetingId)
    // The words get their speakers in the recognition worker.
    recognizer?.cancel(meetingId)
  }

  return {
    diarRuns,
    trackDecode: decodes.track,

    /** Throws while the models are not ready. */
    recognizer(): AsrWorkerHost {
      const asrDir = models.resolvePaths()?.asrDir
      if (!asrDir) throw new Error(MODELS_MISSING_MSG)
      recognizer ??= new AsrWorkerHost({
        workers,
        asrDir,
        correctionCsv,
        onWorkerFailed: models.recheck,
      })
      return recognizer
    },

    /** While `work` runs, the transcription can be cancelled by its id or with its meeting. */
    trackDeferred<T>(
      jobId: string,
      meetingId: string,
      work: (job: Readonly<DeferredJob>) => Promise<T>,
    ): Promise<T> {
      const job = { meetingId, cancelRequested: false }
      deferredJobs.set(jobId, job)
      return work(job).finally(() => deferredJobs.delete(jobId))
    },

    hasDeferredJob: (meetingId: string) =>
      [...deferredJobs.values()].some((job) => job.meetingId === meetingId),

    /** Stops an import or a stopped recording, at whichever stage it is. */
    cancelJob(jobId: string): void {
      cancelledJobs.add(jobId)
      decodes.abort(jobId)
      recognizer?.cancelJobId(jobId)
      diarRuns.abandonDiarRun(jobId)
    },
    /** Whether the user cancelled this job, and not a quit. It may not have begun then. */
    isCancelled: (jobId: string) => cancelledJobs.has(jobId),
    cancelDeferred,
    cancelDiarization,

    cancelAllOfMeeting(meetingId: string): void {
      for (const [jobId, job] of deferredJobs) {
        if (job.meetingId === meetingId) cancelDeferred(jobId)
      }
      cancelDiarization(meetingId)
    },

    dispose(): void {
      decodes.abortAll()
      recognizer?.dispose()
      diarRuns.dispose()
    },
  }
}

export type SpeechJobs = ReturnType<typeof createSpeechJobs>
