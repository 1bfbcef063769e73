import { i18n } from '../i18n/i18n.ts'

export type RecordingPhase = 'idle' | 'recording' | 'paused' | 'processing' | 'done'

/** The live recording. Its running time is in the recording clock, outside the state. */
export interface RecordingState {
  phase: RecordingPhase
  /** Null leaves the count to the speaker split. */
  participantCount: number | null
  /** The user has changed the count during this recording, even if back to automatic. */
  participantCountTouched: boolean
  project: string
  title: string
  transcribeOnStop: boolean
}

/** Read at each use, so that it follows the language. */
export const defaultTitle = () => i18n.t('recording:titlePlaceholder')

export function idleRecording(project: string): RecordingState {
  return {
    phase: 'idle',
    participantCount: null,
    participantCountTouched: false,
    project,
    title: defaultTitle(),
    transcribeOnStop: true,
  }
}

/** A paused recording still holds the microphone. */
export function isCapturing(phase: RecordingPhase): boolean {
  return phase === 'recording' || phase === 'paused'
}

/**
 * The phase as the main process must see it. The slot knows of the latest recording only, while an
 * earlier one may still exist nowhere but in the folder that a quit deletes.
 */
export function reportedPhase(state: { recording: RecordingState; stopsInFlight: number }) {
  const { phase } = state.recording
  return !isCapturing(phase) && state.stopsInFlight > 0 ? 'processing' : phase
}
