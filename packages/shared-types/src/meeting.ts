export type MeetingKind = 'meeting' | 'note'
export type DiarizationStatus = 'none' | 'running' | 'done'
export type TranscriptStatus = 'none' | 'running' | 'done' | 'error'
export type NoteType = 'task' | 'agreement' | 'question'

/** A recording, an imported media file or an imported text document (`kind` "note"). */
export interface Meeting {
  id: string
  title: string
  /** The local date of the start, "YYYY-MM-DD". */
  date: string
  /** Day and month in Russian, such as "5 января". */
  dateLabel: string
  /** "Сегодня", "Вчера" or "Ранее", as of the day the meeting was created. */
  group: string
  /** Local "HH:MM–HH:MM"; empty for a document without a time. */
  time: string
  durationMin: number
  /** The display label of the origin. */
  source: string
  /** Absent means the default project. */
  project?: string
  tags: string[]
  participantIds: string[]
  /** Includes hidden speakers, who own no segment; see `usedSpeakers`. */
  speakers: Speaker[]
  segments: Segment[]
  decisions: Decision[]
  notes: MeetingNote[]
  summaryGenerated: boolean
  summaryMd?: string
  diarizationStatus: DiarizationStatus
  /** How many speakers the user expects. Absent, or null until stored, means automatic. */
  participantCount?: number | null
  /** Absent means "done". */
  transcriptStatus?: TranscriptStatus
  /** Absent means "meeting". */
  kind?: MeetingKind
  /** Present for a document whose text is no Markdown. */
  isPlainText?: true
  calendarEventId?: string
  calendarConnectionId?: string
  plannedStartUtc?: string
  plannedEndUtc?: string
  /** Present only when the user linked the event by hand. */
  calendarLinkManual?: true
  /** The event's title as it was when the link was made. */
  calendarEventTitle?: string
  startedAtUtc?: string
  lastSharedAt?: string
  lastSharedCount?: number
  /** Whether the meeting's folder holds its audio. Only the folder store sets it. */
  hasAudio?: boolean
}

/** What was said, and by whom. */
export type Transcript = Pick<Meeting, 'speakers' | 'segments'>

/** A meeting in a list. Its transcript is absent until it has been asked for. */
export interface ListedMeeting extends Omit<Meeting, 'segments'> {
  segments?: Segment[]
}

/** Whether the transcript is there, be it an empty one. */
export const isWhole = (meeting: ListedMeeting): meeting is Meeting =>
  meeting.segments !== undefined

/** The timecode of a text that has no place in a recording. */
export const NO_TIMECODE = '—'

/** One turn of a transcript, or one chunk of a document. Its id is unique within the meeting. */
export interface Segment {
  id: string
  speakerId: string
  /** "mm:ss", "h:mm:ss" from one hour on, or "—" in a document. */
  tc: string
  /** Markdown. */
  text: string
  /** Present while the text is as the machine wrote it. */
  ai?: true
}

export interface Speaker {
  id: string
  name: string
  /** "#RRGGBB". */
  color: string
  personId?: string | null
}

export interface Decision {
  id: string
  text: string
  ai?: true
}

export interface MeetingNote {
  id: string
  text: string
  type?: NoteType
  /** Whole seconds from the start of the recording. */
  atSec?: number
}

export interface Task {
  id: string
  meetingId: string
  text: string
  assigneeId?: string | null
  due?: string | null
  done: boolean
}
