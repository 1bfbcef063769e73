/** The two tracks of a recording, each WebM with Opus. An empty track is the same as none. */
export interface RecordingBuffers {
  /** The sound that the computer played. */
  system?: Uint8Array
  mic?: Uint8Array
}

/** The tracks of a recording, mixed into one temporary WAV file. */
export interface WavTracks {
  path: string
  sampleRate: number
}

export interface TranscribeProgress {
  phase: 'asr' | 'diarization'
  /** From 0 to 1. */
  progress: number
  message?: string
  /** Only the progress of a speaker separation names its meeting. */
  meetingId?: string
}

export const PERMISSION_STATUSES = [
  'granted',
  'denied',
  'restricted',
  'not-determined',
  'unknown',
] as const
export type PermissionStatus = (typeof PERMISSION_STATUSES)[number]

/** System audio is missing because no operating system reports its status. */
export interface MediaPermissions {
  microphone: PermissionStatus
}
