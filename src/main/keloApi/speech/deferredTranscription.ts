import type { TranscribeProgress } from '@kelo/shared-types'
import type { TranscribeDeferredRequest } from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { StoredMeeting } from '../../../shared/api/index.ts'
import { WORKER_STOPPED_MSG, WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { type Members, requireMeeting } from '../members.ts'
import type { SpeechJobs } from './speechJobs.ts'

interface DeferredDeps {
  store: Pick<
    RealMeetingStore,
    | 'get'
    | 'audioPath'
    | 'holdFolder'
    | 'withFolderInPlace'
    | 'setTranscriptStatus'
    | 'completeDeferredTranscript'
  >
  jobs: SpeechJobs
  onTranscribeProgress(progress: TranscribeProgress): void
  /** The page that asked for the transcript may have gone. */
  onMeetingStored(meeting: StoredMeeting): void
}

/** Transcribes a meeting that was stored as audio only. */
export function deferredMembers(deps: DeferredDeps) {
  const { store, jobs, onTranscribeProgress, onMeetingStored } = deps

  function requireAudio(meetingId: string): string {
    const wavPath = store.audioPath(meetingId)
    if (!wavPath) throw new Error(`Kelo: meeting audio not found: ${meetingId}`)
    return wavPath
  }

  async function transcribeStored({ meetingId, jobId }: TranscribeDeferredRequest) {
    const wavPath = requireAudio(meetingId)
    const run = jobs.diarRuns.startDiarRun(wavPath, jobId)
    // The other worker may come to the recording only after this transcription has ended.
    const release = store.holdFolder(meetingId)
    void run.releaseAudio(async () => release())
    onTranscribeProgress({ phase: 'asr', progress: 0 })

    const transcript = await jobs.recognizer().transcribeExisting(wavPath, meetingId, jobId)
    // A meeting that was deleted while the worker ran must not be written back.
    if (!store.get(meetingId)) throw new Error(WORKER_STOPPED_MSG)
    const meeting = await store.completeDeferredTranscript(meetingId, transcript)

    run.armDiarRunExpiry(meetingId)
    onTranscribeProgress({ phase: 'asr', progress: 1 })
    return meeting
  }

  return {
    async transcribeDeferred(request) {
      const { meetingId, jobId } = request
      const meeting = requireMeeting(store, meetingId)
      const { transcriptStatus = 'done' } = meeting
      // On a full disk a job can end without the status saying so.
      const isRunning = transcriptStatus === 'running' && jobs.hasDeferredJob(meetingId)
      if (isRunning || transcriptStatus === 'done') return meeting
      requireAudio(meetingId)

      store.setTranscriptStatus(meetingId, 'running')
      return jobs.trackDeferred(jobId, meetingId, async (job) => {
        try {
          const transcribed = await store.withFolderInPlace(meetingId, () => {
            if (job.cancelRequested) throw new WorkerCancelledError()
            return transcribeStored(request)
          })
          onMeetingStored({ ...transcribed, splitJobId: jobId })
          return transcribed
        } catch (error) {
          jobs.diarRuns.abandonDiarRun(jobId)
          // After a deletion, whatever went wrong is the cancel that the deletion asked for.
          if (!store.get(meetingId)) throw job.cancelRequested ? new WorkerCancelledError() : error
          const status = error instanceof WorkerCancelledError ? 'none' : 'error'
          onMeetingStored(store.setTranscriptStatus(meetingId, status))
          throw error
        }
      })
    },

    cancelTranscribeDeferred: async (jobId) => jobs.cancelDeferred(jobId),
  } satisfies Members
}
