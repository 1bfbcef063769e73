import type { Meeting, MeetingNote } from '@kelo/shared-types'
import {
  durationBucket,
  notesCountBucket,
  type SaveRecordingAudioOnlyRequest,
} from '@kelo/validation'
import { getElapsedSec, resetElapsedSec } from '../../audio/recordingClock.ts'
import { i18n } from '../../i18n/i18n.ts'
import { isTyping } from '../../lib/browser/focusKeeper.ts'
import { clampRecordingTitle } from '../../lib/clamp.ts'
import { transcriptionErrorCode } from '../../lib/errors/analyticsCodes.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { errorCard, type ImportJob, lostAudioCard, settleRecordingSlot } from '../jobs/slots.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { defaultTitle, type RecordingState } from '../recordingState.ts'
import { meetingScreen } from '../window/navigation.ts'
import { resolveOriginRoute } from './origin.ts'
import { resetRecordingNotes, takeAllForStop } from './recordingNotes.ts'
import type { RecordingStart } from './start.ts'
import { stopFailureOf } from './stopFailure.ts'

export interface StopDeps extends ModuleDeps {
  list: Pick<MeetingList, 'insertMeeting' | 'insertMissing'>
  jobs: Jobs
}

/** A recording on its way to becoming a meeting. Newer ones may start and stop meanwhile. */
interface Stop extends RecordingStart {
  /** What the recording slot holds until this stop settles or a newer recording takes it. */
  parked: RecordingState
  details: Omit<SaveRecordingAudioOnlyRequest, 'wavPath'> & { title: string }
}

type RecordingJob = ImportJob & { jobId: string }

const durationOf = ({ details }: Stop) => ({ duration_bucket: durationBucket(details.elapsedSec) })

function settleRecordingStores({ isLatest }: Stop): void {
  if (!isLatest()) return
  resetElapsedSec()
  resetRecordingNotes()
}

export function createRecordingStop(deps: StopDeps & { live(): RecordingStart | null }) {
  const { store, kelo, track, list, jobs, live } = deps
  const ownsSlot = (stop: Stop) => store.get().recording === stop.parked

  function reportNotes(notes: MeetingNote[]): void {
    if (notes.length === 0) return
    track('recording_notes_saved', {
      count_bucket: notesCountBucket(notes.length),
      has_types: notes.some(({ type }) => type !== undefined),
      has_multiline: notes.some(({ text }) => text.includes('\n')),
    })
  }

  /** Every stop ends here, exactly once. `show` puts its outcome on screen in the same update. */
  function settle(stop: Stop, show: () => void): void {
    store.batch(() => {
      show()
      store.set((state) => ({
        ...settleRecordingSlot(state, stop.parked),
        stopsInFlight: state.stopsInFlight - 1,
      }))
      settleRecordingStores(stop)
    })
  }

  function showMeeting(stop: Stop, meeting: Meeting): void {
    track('recording_completed', durationOf(stop))
    list.insertMeeting(meeting)
    if (meeting.hasAudio === false) {
      jobs.add(lostAudioCard(stop.details.title, () => i18n.t('recording:savedWithoutAudio')))
    }
  }

  function returnToOrigin(stop: Stop): void {
    if (ownsSlot(stop)) store.set((state) => ({ route: resolveOriginRoute(state, stop.origin) }))
  }

  /** The card goes if there is a meeting after all, as when it had to wait for room on the disk. */
  function lossCard({ startedAtMs, details }: Stop, message: () => string): ImportJob {
    const card = lostAudioCard(details.title, message)
    const start = new Date(startedAtMs).toISOString()
    const stopWatching = store.watch(
      ({ meetings }) => meetings.some(({ startedAtUtc }) => startedAtUtc === start),
      () => {
        stopWatching()
        jobs.drop(card)
      },
    )
    return card
  }

  /** From here on the main process answers for the recording, whatever becomes of this page. */
  function handOver({ details, parked }: Stop) {
    const { participantCount, transcribeOnStop: transcribe } = parked
    return kelo.stopCapture({ ...details, participantCount, transcribe })
  }

  async function saveAudioOnly(stop: Stop): Promise<void> {
    const { title, notes } = stop.details
    try {
      const { path } = await handOver(stop)
      const meeting = await kelo.saveRecordingAudioOnly({ ...stop.details, wavPath: path })
      settle(stop, () => showMeeting(stop, meeting))
      jobs.sayEnd(title)
    } catch (error) {
      logFailure('stop/save audio-only')(error)
      settle(stop, () => {
        returnToOrigin(stop)
        jobs.add(lossCard(stop, stopFailureOf(error, 'save', notes).message))
      })
    }
  }

  async function requestTranscript(stop: Stop, jobId: string): Promise<Meeting> {
    const { details, parked } = stop
    const { path } = await handOver(stop)
    const { participantCount } = parked
    const transcript = kelo.transcribe({ ...details, wavPath: path, participantCount, jobId })
    // A cancel during the persist named a job that the main process did not know yet. Now it
    // does, and cancelling it is also what deletes the WAV.
    if (jobs.hasCancelMark(jobId)) kelo.cancelImport(jobId).catch(logFailure('cancelImport'))
    return transcript
  }

  function finishTranscription(stop: Stop, job: RecordingJob, meeting: Meeting): void {
    jobs.takeCancelMark(job.jobId)
    settle(stop, () => {
      showMeeting(stop, meeting)
      track('transcription_completed', durationOf(stop))
      if (ownsSlot(stop) && stop.origin === null && !isTyping()) {
        store.set(meetingScreen(meeting.id, 'transcript'))
      }
      jobs.continueWithSplit(job, meeting.id, stop.parked.participantCount)
    })
  }

  async function failTranscription(stop: Stop, job: RecordingJob, error: unknown): Promise<void> {
    const { recording, message } = stopFailureOf(error, 'transcribe', stop.details.notes)
    // Only a loss that the user has asked for goes without a word.
    if (jobs.takeCancelMark(job.jobId) && recording === 'lost') {
      return settle(stop, () => jobs.drop(job))
    }

    logFailure('stop/transcribe')(error)
    track('transcription_failed', { error_code: transcriptionErrorCode(error) })
    if (recording === 'kept') {
      await kelo.listMeetings().then(list.insertMissing, logFailure('listMeetings'))
    }
    const card = recording === 'kept' ? errorCard(job.title, message) : lossCard(stop, message)
    settle(stop, () => {
      returnToOrigin(stop)
      jobs.replace(job, card)
    })
  }

  function transcribe(stop: Stop): void {
    const jobId = crypto.randomUUID()
    const { title } = stop.details
    const job: RecordingJob = { title, phase: 'asr', meetingId: null, source: 'recording', jobId }
    jobs.add(job)
    requestTranscript(stop, jobId).then(
      (meeting) => finishTranscription(stop, job, meeting),
      (error) => failTranscription(stop, job, error),
    )
  }

  /** Takes the notes and the time and leaves the screen at once; the rest goes on behind. */
  function stopRecording(): void {
    const start = live()
    if (!start) return
    const { recording } = store.get()
    const notes = takeAllForStop()
    reportNotes(notes)
    const stop: Stop = {
      ...start,
      parked: { ...recording, phase: 'processing' },
      details: {
        title: clampRecordingTitle(recording.title) || defaultTitle(),
        project: recording.project,
        elapsedSec: getElapsedSec(),
        startedAtMs: start.startedAtMs,
        notes,
      },
    }

    store.batch(() => {
      store.set((state) => ({
        route: resolveOriginRoute(state, start.origin),
        recording: stop.parked,
        recordingProgress: 0,
        stopsInFlight: state.stopsInFlight + 1,
      }))
      if (recording.transcribeOnStop) transcribe(stop)
      else void saveAudioOnly(stop)
    })
  }

  return stopRecording
}
