import type { ListedMeeting } from '@kelo/shared-types'
import { allJobs, type JobSlots } from '../../state/jobs/slots.ts'

function jobsOf(meeting: ListedMeeting, slots: JobSlots) {
  return allJobs(slots).filter((job) => job.meetingId === meeting.id)
}

/** The message of a failed transcription, for as long as its job card is there. */
export function transcriptionFailure(meeting: ListedMeeting, slots: JobSlots): string | undefined {
  return jobsOf(meeting, slots)
    .find((job) => job.source === 'transcribeDeferred' && job.phase === 'error')
    ?.message?.()
}

/** The job counts too: the answer to an edit made just before the split still has the old status. */
export function isSplitUnderWay(meeting: ListedMeeting, slots: JobSlots): boolean {
  return (
    meeting.diarizationStatus === 'running' ||
    jobsOf(meeting, slots).some((job) => job.phase === 'diarization')
  )
}

/** The split that follows a transcription by itself. It is soon over, so the text waits for it. */
export function isSplitAutomatic(meeting: ListedMeeting, slots: JobSlots): boolean {
  return (
    meeting.diarizationStatus !== 'done' &&
    jobsOf(meeting, slots).some(
      (job) => job.phase === 'diarization' && job.source !== 'diarization',
    )
  )
}

/** A split that the job card does not offer to cancel: queued, or begun before a reload. */
export function isSplitWaiting(meeting: ListedMeeting, slots: JobSlots): boolean {
  if (meeting.diarizationStatus === 'done' || !isSplitUnderWay(meeting, slots)) return false
  const { importJob } = slots
  return importJob?.phase !== 'diarization' || importJob.meetingId !== meeting.id
}
