import { type Meeting, RECORDING_KEPT_MARK, type TranscribeProgress } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { errorMessage } from '../../../shared/errors.ts'
import { WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { SAMPLE_RATE } from '../../audio/ffmpeg.ts'
import type { RecordingSession } from '../../audio/recordingSession.ts'
import type { Members } from '../members.ts'
import type { StartedRun } from './diarRuns.ts'
import type { SpeechJobs } from './speechJobs.ts'
import type { Stop, Stops } from './stops.ts'

interface RecordingDeps {
  store: RealMeetingStore
  jobs: Pick<SpeechJobs, 'recognizer' | 'diarRuns' | 'takeCancel'>
  session: Pick<RecordingSession, 'currentWav'>
  stops: Stops
  onTranscribeProgress(progress: TranscribeProgress): void
}

export function recordingMembers(deps: RecordingDeps) {
  const { store, jobs, session, stops, onTranscribeProgress } = deps

  async function recognize(stop: Stop, jobId: string, run: StartedRun): Promise<Meeting> {
    const { wavPath, startMs, meetingId, title, project, participantCount } = stop
    try {
      const fields = { meetingId, title, project, participantCount }
      return await jobs.recognizer().transcribe(wavPath, fields, startMs, jobId)
    } catch (error) {
      await run.abandon()
      stops.refuseDiscarded(stop)
      if (jobs.takeCancel(jobId)) {
        stops.discard(stop)
        throw error
      }
      // Kelo is quitting, and the next start sees to it; unless an update's quit comes to nothing.
      if (error instanceof WorkerCancelledError) {
        stops.settleUnlessClaimed(wavPath)
        throw error
      }
      await stops.storeAudioOnly(stop)
      throw new Error(errorMessage(error) + RECORDING_KEPT_MARK, { cause: error })
    }
  }

  async function storeTranscribed(meeting: Meeting, stop: Stop, run: StartedRun): Promise<void> {
    try {
      stops.refuseDiscarded(stop)
      store.add(stops.withStopDetails(meeting, stop))
    } catch (error) {
      await run.abandon()
      throw await stops.rescueWav(stop, error)
    }
    onTranscribeProgress({ phase: 'asr', progress: 1 })

    try {
      await store.attachAudio(stop.meetingId, stop.wavPath)
    } catch (error) {
      // The transcript is stored, and the page sees from `hasAudio` what is missing.
      console.error('Kelo: attachAudio failed', error)
      await run.abandon()
      await stops.rescueWav({ ...stop, title: undefined, notes: [] }, error)
      return
    }
    stops.release(stop)
    await run.releaseAudio(async () => stops.discard(stop))
  }

  return {
    /** Resolves with the plain transcript, while the speakers are still being told apart. */
    async transcribe({ jobId, ...request }) {
      const settled = stops.settledMeeting(request)
      if (settled) {
        await settled
        throw new Error(`Kelo: the transcript was asked for too late${RECORDING_KEPT_MARK}`)
      }
      const stop = stops.accept(request, true)
      const run = jobs.diarRuns.startDiarRun(stop.wavPath, jobId)
      onTranscribeProgress({ phase: 'asr', progress: 0, message: 'Завершаем расшифровку…' })

      const meeting = await recognize(stop, jobId, run)
      run.armDiarRunExpiry(stop.meetingId)
      await storeTranscribed(meeting, stop, run)
      return stops.linkAndReread(stop, jobId)
    },

    saveRecordingAudioOnly: async (request) =>
      stops.settledMeeting(request) ?? stops.storeAudioOnly(stops.accept(request, false)),

    // Capture runs in the page, so these three have nothing to do here.
    startCapture: async () => ({ startedAt: Date.now() }),
    stopCapture: async () => ({ path: session.currentWav() ?? '', sampleRate: SAMPLE_RATE }),
    cancelRecording: async () => {},
  } satisfies Members
}
