// Plain data that the main process and both workers share. Nothing here loads a speech runtime.

import type { Segment, Speaker } from '@kelo/shared-types'

export interface ModelPaths {
  asrDir: string
  /** The corrections list; without such a file nothing is corrected. */
  correctionCsv: string
}

export interface DiarModelPaths {
  diarDir: string
  numThreads?: number
}

/** One raw speaker turn, in seconds. `speaker` is the diarizer's own slot, counted from 0. */
export interface DiarSegment {
  start: number
  end: number
  speaker: number
}

/** One recognised word, timed from the start of the whole recording. */
export interface WordTs {
  text: string
  startSec: number
  endSec: number
}

/** What is known of a meeting that is about to be created. */
export interface NewMeetingRequest {
  /** A new one when absent. */
  meetingId?: string
  title?: string
  project?: string
  participantCount?: number | null
}

export interface DiarizationResult {
  segments: Segment[]
  speakers: Speaker[]
}

export interface TranscribedAudio extends DiarizationResult {
  durationMin: number
}
