/*
 * Runs each confirmed import as a job that outlives its dialog. `confirmImport` takes the file
 * from `importDialog`, closes the dialog and adds the job, then hands the answer of
 * `kelo.importMedia` to `finish` or `fail` together with the file, options and job it belongs to.
 * The `jobId` sent with the request is also the one under which a cancel mark is looked up, so
 * overlapping imports do not mix.
 */
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import type { ImportedMeeting } from '../../../../shared/api/index.ts'
import { i18n } from '../../i18n/i18n.ts'
import { eventLinkFailure } from '../../lib/errors/eventLinkFailure.ts'
import { withMendableCause } from '../../lib/errors/fixedFailure.ts'
import { messageOf } from '../../lib/errors/ipcError.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { fileErrorCard, type ImportJob, lostAudioCard } from '../jobs/slots.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { uncovered } from '../window/navigation.ts'
import type { ConfirmImportOpts, MediaPreflight } from './preflight.ts'

/** What the main process says of a file, and what the user is told. All else is for the log. */
const FILE_FAILURES = [
  [/В файле нет звуковой дорожки/, 'noAudioTrack'],
  [/^ENOENT/, 'fileMissing'],
  [/^ffmpeg exited.*(Invalid (data|argument)|End of file)|regular file$/s, 'fileUnreadable'],
] as const

interface MediaImportDeps extends ModuleDeps {
  list: Pick<MeetingList, 'insertMeeting' | 'removeMeeting'>
  jobs: Jobs
}

interface RunningImport {
  file: MediaPreflight
  opts: ConfirmImportOpts
  job: ImportJob & { jobId: string }
}

/**
 * The first matching pattern names the text, and `importFailed` covers the rest. The card gets a
 * function that calls this when its message is read, so the text follows the current language.
 */
function failureText(error: unknown): string {
  const reason = messageOf(error)
  const [, key] = FILE_FAILURES.find(([pattern]) => pattern.test(reason)) ?? [null, 'importFailed']
  return withMendableCause(i18n.t(`importAndModels:importProgressPill.${key}`), error)
}

/** Audio and video files become meetings, in the background. */
export function createMediaImport({ store, kelo, track, list, jobs }: MediaImportDeps) {
  function finish({ job, opts }: RunningImport, imported: ImportedMeeting): void {
    const { endedEarly, ...meeting } = imported
    // Comes before the tracking and the insertion, so a cancelled import is neither counted nor
    // listed.
    if (jobs.takeCancelMark(job.jobId)) {
      // The cancel came too late for the worker. This removes the copy, never the user's file.
      kelo.deleteMeeting(meeting.id).catch(logFailure('deleteMeeting'))
      list.removeMeeting(meeting.id)
      jobs.drop(job)
      return
    }
    track('meeting_imported', { kind: 'audio' })
    list.insertMeeting(meeting)
    if (opts.transcribe) jobs.continueWithSplit(job, meeting.id, opts.participantCount)
    else jobs.finish(job)
    // Missing audio outweighs an early end, so at most one card is added. `hasAudio` has to be
    // false itself; an undefined one is no loss.
    const loss = meeting.hasAudio === false ? 'withoutAudio' : endedEarly && 'endedEarly'
    if (loss) {
      const { title } = job
      jobs.add(
        lostAudioCard(title, () => i18n.t(`importAndModels:importProgressPill.${loss}`, { title })),
      )
    }
  }

  function fail({ file, job, opts }: RunningImport, error: unknown): void {
    logFailure('importMedia')(error)
    jobs.takeCancelMark(job.jobId)
    const retryReason = opts.linkEventRef && eventLinkFailure(error)

    // The open dialog belongs to another import and must not be overwritten, so this one can only
    // report its failure.
    if (retryReason && store.get().importDialog) {
      jobs.replace(
        job,
        fileErrorCard(file.name, () => i18n.t(`importAndModels:eventLink.${retryReason}`)),
      )
    } else if (retryReason) {
      jobs.drop(job)
      store.set({ importDialog: { ...file, retry: opts, retryReason }, importsAside: false })
    } else if (messageOf(error).includes(WORKER_CANCELLED_MSG)) {
      jobs.drop(job)
    } else {
      jobs.replace(
        job,
        fileErrorCard(file.name, () => failureText(error)),
      )
    }
  }

  function confirmImport(opts: ConfirmImportOpts): void {
    const file = store.get().importDialog
    // The dialog is emptied below, so a second confirmation finds no file and starts no second
    // import.
    if (!file) return

    const { title, transcribe } = opts
    const jobId = crypto.randomUUID()
    const job = { title, phase: 'asr', meetingId: null, jobId, audioOnly: !transcribe } as const
    // A file may have been dropped on the agent.
    store.set((state) => ({ importDialog: null, recordingProgress: 0, ...uncovered(state) }))
    jobs.add(job)

    const running = { file, opts, job }
    // With both handlers in one `then`, an error thrown in `finish` does not reach `fail`, which
    // would report a stored meeting as a failed import.
    kelo.importMedia({ ...opts, jobId, path: file.path }).then(
      (meeting) => finish(running, meeting),
      (error) => fail(running, error),
    )
  }

  return { actions: { confirmImport, cancelImport: () => store.set({ importDialog: null }) } }
}
