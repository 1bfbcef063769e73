// A meeting cannot be recorded twice. Unless the user cancels, its temporary WAV is deleted only
// after a copy has reached the meeting's folder; failing that, it goes to the unsaved recordings.

import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { type Meeting, RECORDING_KEPT_MARK, type TranscribeProgress } from '@kelo/shared-types'
import {
  ingestNotes,
  type SaveRecordingAudioOnlyRequest,
  type TranscribeRequest,
} from '@kelo/validation'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { errorCode, errorMessage } from '../../../shared/errors.ts'
import { buildAudioOnlyMeeting } from '../../asr/newMeeting.ts'
import { WorkerCancelledError } from '../../asr/worker/asrHost.ts'
import { SAMPLE_RATE } from '../../audio/ffmpeg.ts'
import type { RecordingSession } from '../../audio/recordingSession.ts'
import { rescuedError, type UnsavedRecordings } from '../../audio/unsavedRecordings.ts'
import { isInsideRoot } from '../../util/isInsideRoot.ts'
import type { CalendarLinks } from '../library/calendarLinks.ts'
import type { Members } from '../members.ts'
import { addAudioOnlyMeeting } from './audioOnly.ts'
import type { StartedRun } from './diarRuns.ts'
import { resolveRecordingStartMs } from './recordingStart.ts'
import type { SpeechJobs } from './speechJobs.ts'

interface RecordingDeps {
  store: RealMeetingStore
  jobs: Pick<SpeechJobs, 'recognizer' | 'diarRuns'>
  calendarLinks: Pick<CalendarLinks, 'autoLinkByOverlap'>
  session: Pick<RecordingSession, 'cleanup' | 'currentWav'>
  recordingsDir: string
  unsavedRecordings: Pick<UnsavedRecordings, 'move'>
  onTranscribeProgress(progress: TranscribeProgress): void
}

type StopRequest = SaveRecordingAudioOnlyRequest & Pick<TranscribeRequest, 'participantCount'>
type Stop = StopRequest & { startMs: number; stopMs: number }

/** Adds what only the stop knows to a meeting that was built from its audio. */
function withStopDetails(meeting: Meeting, { startMs, notes, participantCount }: Stop): Meeting {
  return {
    ...meeting,
    startedAtUtc: new Date(startMs).toISOString(),
    notes: ingestNotes(notes, randomUUID),
    participantCount,
  }
}

export function recordingMembers(deps: RecordingDeps) {
  const { store, jobs, calendarLinks, session, recordingsDir, onTranscribeProgress } = deps

  /** The path comes from the page, and this module reads, moves and deletes what it names. */
  function acceptStop(request: StopRequest): Stop {
    const { wavPath, startedAtMs, elapsedSec } = request
    if (!isInsideRoot(recordingsDir, path.dirname(path.resolve(wavPath)))) {
      throw new Error('Kelo: wavPath is outside the recordings temp dir')
    }
    const stopMs = Date.now()
    return { ...request, stopMs, startMs: resolveRecordingStartMs(startedAtMs, stopMs, elapsedSec) }
  }

  /** A leftover goes with the whole folder at quit. */
  function discardWav({ wavPath }: Stop, failure = 'Kelo: temp WAV cleanup failed') {
    return session.cleanup(wavPath).catch((error) => console.error(failure, error))
  }

  /** Takes the only copy out of the folder that a quit purges. Gives `cause` back, marked if so. */
  async function rescue({ wavPath }: Stop, cause: unknown): Promise<unknown> {
    try {
      await deps.unsavedRecordings.move(wavPath)
      return rescuedError(cause)
    } catch (error) {
      console.error(`Kelo: could not keep an unsaved recording (${errorCode(error)})`)
      return cause
    }
  }

  function linkAndReread(meetingId: string, { startMs, stopMs }: Stop): Meeting {
    calendarLinks.autoLinkByOverlap(meetingId, startMs, stopMs)
    return store.setDiarizationStatus(meetingId, 'none')
  }

  async function storeAudioOnly(stop: Stop): Promise<Meeting> {
    const { wavPath, startMs } = stop
    let meeting: Meeting
    try {
      meeting = withStopDetails(buildAudioOnlyMeeting(wavPath, stop, new Date(startMs)), stop)
      await addAudioOnlyMeeting(store, meeting, wavPath)
    } catch (error) {
      throw await rescue(stop, error)
    }
    await discardWav(stop, 'Kelo: temp WAV cleanup failed after audio-only save')
    return linkAndReread(meeting.id, stop)
  }

  async function recognize(stop: Stop, jobId: string, run: StartedRun): Promise<Meeting> {
    const { wavPath, startMs, title, project, participantCount } = stop
    try {
      const fields = { title, project, participantCount }
      return await jobs.recognizer().transcribe(wavPath, fields, startMs, jobId)
    } catch (error) {
      await run.abandon()
      if (error instanceof WorkerCancelledError) {
        await discardWav(stop)
        throw error
      }
      const kept = await storeAudioOnly(stop)
      store.setTranscriptStatus(kept.id, 'error')
      throw new Error(errorMessage(error) + RECORDING_KEPT_MARK, { cause: error })
    }
  }

  async function storeTranscribed(meeting: Meeting, stop: Stop, run: StartedRun): Promise<void> {
    try {
      store.add(withStopDetails(meeting, stop))
    } catch (error) {
      await run.abandon()
      throw await rescue(stop, error)
    }
    onTranscribeProgress({ phase: 'asr', progress: 1 })

    try {
      await store.attachAudio(meeting.id, stop.wavPath)
    } catch (error) {
      // The transcript is stored, and the page sees from `hasAudio` what is missing.
      console.error('Kelo: attachAudio failed', error)
      await run.abandon()
      await rescue(stop, error)
      return
    }
    await run.releaseAudio(() => discardWav(stop))
  }

  return {
    /** Resolves with the plain transcript, while the speakers are still being told apart. */
    async transcribe({ jobId, ...request }) {
      const stop = acceptStop(request)
      const run = jobs.diarRuns.startDiarRun(stop.wavPath, jobId)
      onTranscribeProgress({ phase: 'asr', progress: 0, message: 'Завершаем расшифровку…' })

      const meeting = await recognize(stop, jobId, run)
      run.armDiarRunExpiry(meeting.id)
      await storeTranscribed(meeting, stop, run)
      return linkAndReread(meeting.id, stop)
    },

    saveRecordingAudioOnly: async (request) => storeAudioOnly(acceptStop(request)),

    // Capture runs in the page, so these three have nothing to do here.
    startCapture: async () => ({ startedAt: Date.now() }),
    stopCapture: async () => ({ path: session.currentWav() ?? '', sampleRate: SAMPLE_RATE }),
    cancelRecording: async () => {},
  } satisfies Members
}
