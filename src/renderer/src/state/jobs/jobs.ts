import type { TranscribeProgress } from '@kelo/shared-types'
import type { StoredMeeting } from '../../../../shared/api/index.ts'
import { i18n } from '../../i18n/i18n.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { say } from '../../lib/speech.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { findMeeting, type MeetingList } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { jobText } from './jobText.ts'
import {
  allJobs,
  enqueueOrShow,
  findDeferredJob,
  type ImportJob,
  type JobSlots,
  jobsInFlight,
  updateJob,
} from './slots.ts'

const MAX_RECORDING_JOBS_IN_FLIGHT = 5
const TRANSCRIBE_PHASES: unknown[] = ['asr', 'diarization', 'falling-behind']

function isTranscribeProgress(payload: Partial<TranscribeProgress> | null | undefined): boolean {
  if (!payload || !TRANSCRIBE_PHASES.includes(payload.phase)) return false
  const { progress, meetingId = '' } = payload
  return typeof progress === 'number' && typeof meetingId === 'string'
}

/** The meeting's speaker split on the card, and whatever of the meeting waits behind it. */
function splitJobsOf({ importJob, queuedRecordingJobs }: JobSlots, meetingId: string): ImportJob[] {
  const visible = importJob?.phase === 'diarization' ? [importJob] : []
  return [...visible, ...queuedRecordingJobs].filter((job) => job.meetingId === meetingId)
}

interface JobsDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  list: Pick<MeetingList, 'insertMeeting' | 'replaceMeeting' | 'patchMeeting'>
}

export type Jobs = ReturnType<typeof createJobs>

/** The cards of background work, and the speaker split that most of that work ends with. */
export function createJobs({ store, kelo, list }: JobsDeps) {
  /** The imports and stops that the user has cancelled, maybe too early or too late to take effect. */
  const cancelMarks = new Set<string>()
  const heldMeetings: StoredMeeting[] = []

  const isKept = (job: ImportJob) => allJobs(store.get()).includes(job)

  const sayEnd = (title: string, end: 'done' | 'splitFailed' = 'done') =>
    say(i18n.t(`importAndModels:importProgressPill.${end}`, { title }))

  /** At once, while the job's card may have to wait behind another. */
  function add(job: ImportJob): void {
    say(jobText(job))
    store.set((slots) => enqueueOrShow(slots, job))
  }

  function replace(job: ImportJob, next: ImportJob): void {
    if (next.phase === 'error' && isKept(job)) say(jobText(next))
    store.set((slots) => updateJob(slots, job, next))
  }

  const drop = (job: ImportJob) => store.set((slots) => updateJob(slots, job, null))

  /** Drops a job whose work is over, and says how it went, unless the user has cancelled it. */
  function finish(job: ImportJob, end?: 'done' | 'splitFailed'): void {
    if (isKept(job)) sayEnd(job.title, end)
    drop(job)
  }

  /** The gate of all new work. With too many jobs of the kind that counts, it says so. */
  function requireCapacity(counts: (job: ImportJob) => boolean): boolean {
    const hasRoom = jobsInFlight(store.get(), counts) < MAX_RECORDING_JOBS_IN_FLIGHT
    if (!hasRoom) store.set({ importBusyAlert: true })
    return hasRoom
  }

  function setSplitProgress(meetingId: string, progress: number | null): void {
    const { [meetingId]: _, ...others } = store.get().diarizationProgress
    const diarizationProgress = progress === null ? others : { ...others, [meetingId]: progress }
    store.set({ diarizationProgress })
  }

  /** Runs the split of a job that is in the slots, and drops the job whatever comes of it. */
  async function runDiarization(
    job: ImportJob & { meetingId: string },
    participantCount?: number | null,
  ): Promise<void> {
    const { meetingId, jobId } = job
    list.patchMeeting(meetingId, { diarizationStatus: 'running' })
    setSplitProgress(meetingId, 0)

    const meeting = await kelo
      .diarize(meetingId, participantCount, jobId)
      .catch(logFailure('diarize'))

    store.batch(() => {
      if (meeting) list.replaceMeeting(meeting)
      else list.patchMeeting(meetingId, { diarizationStatus: 'none' })
      setSplitProgress(meetingId, null)
      // Without its speakers, a meeting still has its words.
      if (meeting?.diarizationStatus === 'done' || job.source !== 'diarization') finish(job)
      else if (meeting) drop(job)
      else finish(job, 'splitFailed')
    })
  }

  /** Turns a job whose recognition has made the meeting into that meeting's speaker split. */
  function continueWithSplit(job: ImportJob, meetingId: string, participantCount?: number | null) {
    const { title, jobId } = job
    const source = job.source === 'recording' ? job.source : undefined
    const split = { title, phase: 'diarization', meetingId, jobId, source } as const
    replace(job, split)
    void runDiarization(split, participantCount)
  }

  /** Without a count, the one stored with the meeting applies; null is automatic. */
  function diarizeMeeting(meetingId: string, participantCount?: number | null): void {
    if (splitJobsOf(store.get(), meetingId).length > 0 || !requireCapacity(() => true)) return
    const title = findMeeting(store.get(), meetingId)?.title ?? ''
    const job = { title, phase: 'diarization', meetingId, source: 'diarization' } as const
    add(job)
    void runDiarization(job, participantCount)
  }

  function cancelDiarization(meetingId: string): void {
    store.batch(() => {
      list.patchMeeting(meetingId, { diarizationStatus: 'none' })
      setSplitProgress(meetingId, null)
      splitJobsOf(store.get(), meetingId).forEach(drop)
    })
    kelo.cancelDiarization(meetingId).catch(logFailure('cancelDiarization'))
  }

  /** The job stays until its request settles, so that a new request cannot overtake the cancel. */
  function cancelMeetingTranscription(meetingId: string): void {
    const jobId = findDeferredJob(store.get(), meetingId)?.jobId
    if (jobId) kelo.cancelTranscribeDeferred(jobId).catch(logFailure('cancelTranscribeDeferred'))
  }

  /** A job in recognition keeps its card until its own request has settled. */
  function cancelImportJob(): void {
    const job = store.get().importJob
    if (job?.phase === 'asr' && job.source === 'transcribeDeferred' && job.meetingId) {
      cancelMeetingTranscription(job.meetingId)
    } else if (job?.phase === 'asr' && job.jobId) {
      cancelMarks.add(job.jobId)
      kelo.cancelImport(job.jobId).catch(logFailure('cancelImport'))
    } else if (job?.phase === 'diarization' && job.meetingId) {
      cancelDiarization(job.meetingId)
    }
  }

  function dismissImportJob(): void {
    const job = store.get().importJob
    if (job) drop(job)
  }

  /**
   * Takes over from a page that was reloaded during its work. This page hears of its own work from
   * its requests.
   */
  function takeStored({ splitJobId: jobId, ...meeting }: StoredMeeting): void {
    const { id: meetingId, title, participantCount } = meeting
    const isOwn = allJobs(store.get()).some(
      (job) =>
        (job.meetingId === meetingId || (jobId && job.jobId === jobId)) && job.phase !== 'error',
    )
    if (isOwn) return
    store.batch(() => {
      list.insertMeeting(meeting)
      setSplitProgress(meetingId, null)
      if (!jobId) return
      const split = { title, phase: 'diarization', meetingId, jobId } as const
      add(split)
      void runDiarization(split, participantCount)
    })
  }

  /** The library is read before it is shown, and must not cover up what came in between. */
  function hearOfStored(meeting: StoredMeeting): void {
    if (store.get().localLoaded) takeStored(meeting)
    else heldMeetings.push(meeting)
  }

  function takeProgress(payload: TranscribeProgress): void {
    if (!isTranscribeProgress(payload)) {
      console.error('Kelo: unexpected transcribeProgress payload', payload)
    } else if (payload.meetingId) {
      setSplitProgress(payload.meetingId, payload.progress)
    } else {
      store.set({ recordingProgress: payload.progress })
    }
  }

  return {
    add,
    replace,
    drop,
    finish,
    sayEnd,
    requireCapacity,
    continueWithSplit,
    /** Whether the user cancelled this job. Asking forgets the answer. */
    takeCancelMark: (jobId: string) => cancelMarks.delete(jobId),

    actions: {
      diarizeMeeting,
      cancelDiarization,
      cancelMeetingTranscription,
      cancelImportJob,
      dismissImportJob,
      closeImportBusyAlert: () => store.set({ importBusyAlert: false }),
    },

    start: () =>
      teardownOf(
        window.keloCapture?.onTranscribeProgress(takeProgress),
        window.keloCapture?.onMeetingStored(hearOfStored),
        store.watch(
          (state) => state.localLoaded,
          () => heldMeetings.splice(0).forEach(takeStored),
        ),
      ),
  }
}
