import type { Meeting, MeetingNote } from '@kelo/shared-types'
import { durationBucket, notesCountBucket, type TranscribeRequest } from '@kelo/validation'
import { getElapsedSec, resetElapsedSec } from '../../audio/recordingClock.ts'
import { i18n } from '../../i18n/i18n.ts'
import { isTyping } from '../../lib/browser/focusKeeper.ts'
import { clampRecordingTitle } from '../../lib/clamp.ts'
import { transcriptionErrorCode } from '../../lib/errors/analyticsCodes.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { State } from '../appStore.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { errorCard, type ImportJob, lostAudioCard } from '../jobs/slots.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { defaultTitle, idleRecording } from '../recordingState.ts'
import { meetingScreen } from '../window/navigation.ts'
import { resolveOriginRoute } from './origin.ts'
import { resetRecordingNotes, takeAllForStop } from './recordingNotes.ts'
import type { RecordingStart } from './start.ts'
import { stopFailureOf } from './stopFailure.ts'

export interface StopDeps extends ModuleDeps {
  list: Pick<MeetingList, 'insertMeeting'>
  jobs: Jobs
}

/** A recording on its way to becoming a meeting. Newer ones may start and stop meanwhile. */
interface Stop extends RecordingStart {
  /** The user has gone on to something else once there have been more. */
  visits: number
  details: Omit<TranscribeRequest, 'wavPath'> & { title: string; transcribe: boolean }
}

const hasNotes = ({ details }: Stop) => details.notes.length > 0
const durationOf = ({ details }: Stop) => ({ duration_bucket: durationBucket(details.elapsedSec) })

const settleRecordingSlot = ({ defaultProject }: State) => ({
  recording: idleRecording(defaultProject),
  recordingProgress: 0,
})

function settleRecordingStores(): void {
  resetElapsedSec()
  resetRecordingNotes()
}

export function createRecordingStop(deps: StopDeps & { live(): RecordingStart | null }) {
  const { store, kelo, track, list, jobs, live } = deps
  /** By their jobs. The main process also tells of these, for a page that comes after this one. */
  const ownStops = new Set<string>()

  function reportNotes(notes: MeetingNote[]): void {
    if (notes.length === 0) return
    track('recording_notes_saved', {
      count_bucket: notesCountBucket(notes.length),
      has_types: notes.some(({ type }) => type !== undefined),
      has_multiline: notes.some(({ text }) => text.includes('\n')),
    })
  }

  /** Every stop ends here, exactly once. `show` puts its outcome on screen in the same update. */
  function settle({ isLatest }: Stop, show: () => void): void {
    store.batch(() => {
      show()
      store.set(({ stopsInFlight }) => ({ stopsInFlight: stopsInFlight - 1 }))
      // By now a newer recording may have the slot, the clock and the notes.
      if (!isLatest()) return
      store.set(settleRecordingSlot)
      settleRecordingStores()
    })
  }

  function showMeeting(stop: Stop, meeting: Meeting): void {
    track('recording_completed', durationOf(stop))
    list.insertMeeting(meeting)
    if (meeting.hasAudio === false) {
      jobs.add(lostAudioCard(stop.details.title, () => i18n.t('recording:savedWithoutAudio')))
    }
  }

  function returnToOrigin({ isLatest, origin }: Stop): void {
    if (!isLatest() || isTyping()) return
    store.set((state) => ({ route: resolveOriginRoute(state, origin) }))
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

  async function requestMeeting({ details }: Stop): Promise<Meeting> {
    const { path: wavPath } = await kelo.stopCapture(details)
    // It has arrived, so the main process answers for it, whatever becomes of this page.
    const { transcribe, ...known } = details
    if (transcribe) return kelo.transcribe({ ...known, wavPath })
    return kelo.saveRecordingAudioOnly({ ...known, wavPath })
  }

  async function saveAudioOnly(stop: Stop): Promise<void> {
    try {
      const meeting = await requestMeeting(stop)
      settle(stop, () => showMeeting(stop, meeting))
      jobs.sayEnd(stop.details.title)
    } catch (error) {
      logFailure('stop/save audio-only')(error)
      settle(stop, () => {
        returnToOrigin(stop)
        jobs.add(lossCard(stop, stopFailureOf(error, 'save', hasNotes(stop)).message))
      })
    }
  }

  function finishTranscription(stop: Stop, job: ImportJob, meeting: Meeting): void {
    jobs.takeCancelMark(stop.details.jobId)
    settle(stop, () => {
      showMeeting(stop, meeting)
      track('transcription_completed', durationOf(stop))
      const { route, visits } = store.get()
      const isWaiting = route === 'library' && visits === stop.visits && !isTyping()
      if (stop.isLatest() && stop.origin === null && isWaiting) {
        store.set(meetingScreen(meeting.id, 'transcript'))
      }
      jobs.continueWithSplit(job, meeting.id, stop.details.participantCount)
    })
  }

  function failTranscription(stop: Stop, job: ImportJob, error: unknown): void {
    const { setback, message } = stopFailureOf(error, 'transcribe', hasNotes(stop))
    // Only a loss that the user has asked for goes without a word.
    if (jobs.takeCancelMark(stop.details.jobId) && !setback) {
      settle(stop, () => jobs.drop(job))
      return
    }

    logFailure('stop/transcribe')(error)
    track('transcription_failed', { error_code: transcriptionErrorCode(error) })
    const isMeeting = setback === 'notTranscribed'
    const card = isMeeting ? errorCard(job.title, message) : lossCard(stop, message)
    settle(stop, () => {
      returnToOrigin(stop)
      jobs.replace(job, card)
    })
  }

  function transcribe(stop: Stop): void {
    const { title, jobId } = stop.details
    const job: ImportJob = { title, phase: 'asr', meetingId: null, source: 'recording', jobId }
    jobs.add(job)
    requestMeeting(stop).then(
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
    const jobId = crypto.randomUUID()
    ownStops.add(jobId)
    const stop: Stop = {
      ...start,
      visits: store.get().visits,
      details: {
        jobId,
        title: clampRecordingTitle(recording.title) || defaultTitle(),
        project: recording.project,
        participantCount: recording.participantCount,
        transcribe: recording.transcribeOnStop,
        elapsedSec: getElapsedSec(),
        startedAtMs: start.startedAtMs,
        notes,
      },
    }

    store.batch(() => {
      store.set((state) => ({
        route: resolveOriginRoute(state, start.origin),
        recording: { ...recording, phase: 'processing' },
        lastProject: recording.project,
        recordingProgress: 0,
        stopsInFlight: state.stopsInFlight + 1,
      }))
      if (recording.transcribeOnStop) transcribe(stop)
      else void saveAudioOnly(stop)
    })
  }

  return { stopRecording, isOwnStop: (jobId = '') => ownStops.has(jobId) }
}
