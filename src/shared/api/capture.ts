import type {
  AgentCitation,
  Meeting,
  ModelStatus,
  RecordingBuffers,
  TranscribeProgress,
  WavTracks,
} from '@kelo/shared-types'
import type { AgentBudgetNote, AgentToolCall, RecordingStatus, StopDetails } from '@kelo/validation'
import type { Subscribe } from '../listeners.ts'
import type { Setback } from '../setbacks.ts'

// A round of the agent pushes its chunks, then at most one of done, tool calls and error. Pushes
// can overtake the reply to `askAgentStream`, so choose the id and subscribe before asking.

export interface AgentStreamChunk {
  requestId: string
  delta: string
}

export interface AgentStreamDone {
  requestId: string
  citation: AgentCitation[]
  budgetNote?: AgentBudgetNote
  /** The final text. */
  a?: string
}

export interface AgentStreamToolCalls {
  requestId: string
  calls: AgentToolCall[]
}

export interface AgentStreamError {
  requestId: string
  error: string
}

export interface AgentStreamPushes {
  onAgentStreamChunk: Subscribe<[chunk: AgentStreamChunk]>
  onAgentStreamDone: Subscribe<[done: AgentStreamDone]>
  onAgentStreamError: Subscribe<[failure: AgentStreamError]>
  onAgentStreamToolCalls: Subscribe<[toolCalls: AgentStreamToolCalls]>
}

/** A recording that has come to another end than was wanted, for a page that did not ask about it. */
export interface RescuedRecording {
  /** The page that stopped it hears of its end by its request. */
  jobId?: string
  title?: string
  setback: Setback
}

export interface StoredMeeting extends Meeting {
  /** The job under which its speakers are being told apart, for whoever asks for them. */
  splitJobId?: string
}

/** What the page hands over at a stop. */
export interface StoppedTracks extends RecordingBuffers {
  details?: StopDetails
  /** Only if parts of its tracks have been sent ahead under this id. */
  recordingId?: string
}

/** No message can hold a whole day's track, so all but its end goes ahead in parts. */
export interface TrackPart {
  recordingId: string
  source: 'system' | 'mic'
  bytes: Uint8Array
  details?: StopDetails
}

export interface CaptureBridge extends AgentStreamPushes {
  /** "darwin", "win32" or "linux". */
  platform: string
  /** In the order of the sound, and before the rest of the recording. */
  persistTrackPart(part: TrackPart): Promise<void>
  /** Mixes the recorded tracks into one temporary WAV file. */
  persistRecording(recording: StoppedTracks): Promise<WavTracks>
  reportRecordingStatus(status: RecordingStatus): void
  /** Where a file that was dropped on the page lies on disk. */
  getPathForFile(file: File): string

  onModelProgress: Subscribe<[status: ModelStatus]>
  onTranscribeProgress: Subscribe<[progress: TranscribeProgress]>
  /** Also for a meeting whose request came from this page. */
  onMeetingStored: Subscribe<[meeting: StoredMeeting]>
  onRecordingRescued: Subscribe<[recording: RescuedRecording]>
  onAuthLoggedOut: Subscribe

  /** What arrived while nobody listened is handed over during the call, once. */
  onOpenMeeting: Subscribe<[meetingId: string]>
  /** What arrived while nobody listened is handed over during the call, once. */
  onOpenFileFromDock: Subscribe<[filePath: string]>

  onTrayRequestStop: Subscribe
  onTrayRequestPause: Subscribe
  onTrayRequestResume: Subscribe
  onTrayRequestCancel: Subscribe
  onTrayUpdateProject: Subscribe<[project: string]>
  /** Null means automatic. */
  onTrayUpdateParticipantCount: Subscribe<[count: number | null]>
}
