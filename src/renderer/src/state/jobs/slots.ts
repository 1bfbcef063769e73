/**
 * Background work as the progress card shows it. A job is found by the identity of its record,
 * since it may have no meeting yet or share one; each step of it is a new record.
 */
export interface ImportJob {
  title: string
  phase: 'asr' | 'diarization' | 'error'
  meetingId: string | null
  /** The text of an error card, made anew as it is shown, since the language can change. */
  message?: () => string
  /** Absent for an imported file. */
  source?: 'recording' | 'diarization' | 'transcribeDeferred'
  /** What the main process knows the job by, from recognition through the speaker split. */
  jobId?: string
  /** The import only decodes the file. */
  audioOnly?: boolean
  /** The error card is the only word of audio that the library lacks, so only the user removes it. */
  mustBeSeen?: boolean
}

/** These only keep the books: every job is with the main process from the start. */
export interface JobSlots {
  /** The job on the card. */
  importJob: ImportJob | null
  /** The jobs that wait for the card, oldest first. */
  queuedRecordingJobs: ImportJob[]
}

/** The visible job first. */
export function allJobs({ importJob, queuedRecordingJobs }: JobSlots): ImportJob[] {
  return importJob ? [importJob, ...queuedRecordingJobs] : queuedRecordingJobs
}

/** The first job takes the card, so the card is never empty while a job waits. */
function toSlots([importJob, ...queuedRecordingJobs]: ImportJob[]): JobSlots {
  return { importJob: importJob ?? null, queuedRecordingJobs }
}

export function errorCard(title: string, message: () => string): ImportJob {
  return { title, phase: 'error', meetingId: null, message }
}

/** Several files can be on their way, so the text begins with the name of the one that failed. */
export const fileErrorCard = (name: string, text: () => string) =>
  errorCard(name, () => `${name} · ${text()}`)

export function lostAudioCard(title: string, message: () => string): ImportJob {
  return { ...errorCard(title, message), mustBeSeen: true }
}

/** A new job takes the place of a visible error card, and otherwise waits, unless it must be seen. */
export function enqueueOrShow(slots: JobSlots, job: ImportJob): JobSlots {
  const { importJob, queuedRecordingJobs } = slots
  if (job.mustBeSeen) return toSlots([job, ...allJobs(slots)])
  if (importJob?.phase !== 'error') return toSlots([...allJobs(slots), job])
  return toSlots([job, ...(importJob.mustBeSeen ? allJobs(slots) : queuedRecordingJobs)])
}

/** Puts `next` wherever `job` is by now, if anywhere. Null drops it. */
export function updateJob(slots: JobSlots, job: ImportJob, next: ImportJob | null): JobSlots {
  const jobs = allJobs(slots)
  if (next?.mustBeSeen && jobs.includes(job)) {
    return enqueueOrShow(updateJob(slots, job, null), next)
  }
  return toSlots(jobs.flatMap((other) => (other === job ? (next ?? []) : other)))
}

export function jobsInFlight(slots: JobSlots, counts: (job: ImportJob) => boolean): number {
  return allJobs(slots).filter(counts).length
}

export function findDeferredJob(slots: JobSlots, meetingId: string): ImportJob | undefined {
  return allJobs(slots).find(
    (job) =>
      job.source === 'transcribeDeferred' && job.meetingId === meetingId && job.phase !== 'error',
  )
}

/** Whether the meeting's deferred transcription is on the card or waits for it, if it has one. */
export function meetingTranscriptionJob(slots: JobSlots, meetingId: string) {
  const job = findDeferredJob(slots, meetingId)
  if (!job) return null
  return job === slots.importJob ? 'active' : 'queued'
}
