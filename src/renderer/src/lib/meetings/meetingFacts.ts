import type { ListedMeeting } from '@kelo/shared-types'

export const isDocument = (meeting: ListedMeeting) => meeting.kind === 'note'

export const isTranscribed = (meeting: ListedMeeting) =>
  (meeting.transcriptStatus ?? 'done') === 'done'

/** Told from the speakers until the turns come. A document's text is no transcript. */
export const hasTranscript = (meeting: ListedMeeting) =>
  !isDocument(meeting) &&
  isTranscribed(meeting) &&
  (meeting.segments ?? meeting.speakers).length > 0

/** Without a speaker there is nobody whom a typed text could be stored for. */
export const isSpeechless = (meeting: ListedMeeting) =>
  isTranscribed(meeting) && meeting.speakers.length === 0

/** A document counts as finished work, but has nobody to tell apart. */
export const isSplit = (meeting: ListedMeeting) =>
  meeting.diarizationStatus === 'done' && !isDocument(meeting)

/** The summary's Markdown. One that was erased counts as none. */
export const summaryOf = (meeting: ListedMeeting) =>
  (meeting.summaryGenerated && meeting.summaryMd) || null
