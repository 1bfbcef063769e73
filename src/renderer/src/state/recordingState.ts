import { i18n } from '../i18n/i18n.ts'

export type RecordingPhase = 'idle' | 'recording' | 'paused' | 'processing' | 'done'

/** The live recording. Its running time is in the recording clock, outside the state. */
export interface RecordingState {
  phase: RecordingPhase
  elapsedSec: number
  /** Null leaves the count to the speaker split. */
  participantCount: number | null
  /** The user has changed the count during this recording, even if back to automatic. */
  participantCountTouched: boolean
  project: string
  title: string
  transcribeOnStop: boolean
}

export function idleRecording(project: string): RecordingState {
  return {
    phase: 'idle',
    elapsedSec: 0,
    participantCount: null,
    participantCountTouched: false,
    project,
    title: i18n.t('recording:titlePlaceholder'),
    transcribeOnStop: true,
  }
}

/** A paused recording still holds the microphone. */
export function isCapturing(phase: RecordingPhase): boolean {
  return phase === 'recording' || phase === 'paused'
}
