/*
 * Starts recognition for a meeting already in the library and follows the request to its end. The
 * meeting's status and its job change in one store batch at each step. Success hands the job on to
 * the speaker split, a cancel returns the meeting to 'none', and any other failure leaves an error
 * card.
 */
import { type Meeting, WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { i18n } from '../../i18n/i18n.ts'
import { withMendableCause } from '../../lib/errors/fixedFailure.ts'
import { messageOf } from '../../lib/errors/ipcError.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { findMeeting, type MeetingList } from '../meetings/meetingList.ts'
import type { Models } from '../models.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import type { Jobs } from './jobs.ts'
import { errorCard, findDeferredJob, type ImportJob } from './slots.ts'

interface DeferredDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  list: Pick<MeetingList, 'replaceMeeting' | 'patchMeeting'>
  jobs: Jobs
  models: Pick<Models, 'requireModels'>
}

/** Transcribes a meeting that was saved with its audio only. */
export function createDeferredTranscription({ store, kelo, list, jobs, models }: DeferredDeps) {
  function finish(job: ImportJob, meeting: Meeting): void {
    // The answer goes in first, because the split then marks the meeting as running, and a later
    // replacement would undo that.
    list.replaceMeeting(meeting)
    jobs.continueWithSplit(job, meeting.id, meeting.participantCount ?? null)
  }

  function fail(job: ImportJob, meetingId: string, error: unknown): void {
    // A partial match, so text around the cancel message does not turn it into a failure.
    if (messageOf(error).includes(WORKER_CANCELLED_MSG)) {
      list.patchMeeting(meetingId, { transcriptStatus: 'none' })
      jobs.drop(job)
      return
    }
    logFailure('transcribeDeferred')(error)
    list.patchMeeting(meetingId, { transcriptStatus: 'error' })
    const text = () => withMendableCause(i18n.t('meetingDetail:transcribeFailed'), error)
    // The spread comes first, since `errorCard` sets `meetingId` to null.
    jobs.replace(job, { ...errorCard(job.title, text), meetingId, source: job.source })
  }

  function transcribeMeeting(meetingId: string): void {
    if (findDeferredJob(store.get(), meetingId) || !models.requireModels()) return
    const title = findMeeting(store.get(), meetingId)?.title ?? ''
    const jobId = crypto.randomUUID()
    const job = { title, phase: 'asr', meetingId, source: 'transcribeDeferred', jobId } as const
    // The job is in the slots before the request goes out, so a second call is stopped by the
    // check above.
    store.batch(() => {
      list.patchMeeting(meetingId, { transcriptStatus: 'running' })
      jobs.add(job)
    })
    kelo.transcribeDeferred({ meetingId, jobId }).then(
      (meeting) => store.batch(() => finish(job, meeting)),
      (error) => store.batch(() => fail(job, meetingId, error)),
    )
  }

  return { actions: { transcribeMeeting } }
}
