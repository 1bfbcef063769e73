import type { Meeting } from '@kelo/shared-types'

export const isDocument = (meeting: Meeting) => meeting.kind === 'note'

export const isTranscribed = (meeting: Meeting) => (meeting.transcriptStatus ?? 'done') === 'done'

/** Without a speaker there is nobody whom a typed text could be stored for. */
export const isSpeechless = (meeting: Meeting) =>
  isTranscribed(meeting) && meeting.speakers.length === 0

/** A document counts as finished work, but has nobody to tell apart. */
export const isSplit = (meeting: Meeting) =>
  meeting.diarizationStatus === 'done' && !isDocument(meeting)

/** The summary's Markdown. One that was erased counts as none. */
export const summaryOf = (meeting: Meeting) =>
  (meeting.summaryGenerated && meeting.summaryMd) || null
