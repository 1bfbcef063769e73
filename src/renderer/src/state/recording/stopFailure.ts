import { HOST_GONE } from '../../../../shared/browserHost/protocol.ts'
import { type Setback, setbackOf } from '../../../../shared/setbacks.ts'
import { i18n } from '../../i18n/i18n.ts'
import { withMendableCause } from '../../lib/errors/fixedFailure.ts'
import { messageOf } from '../../lib/errors/ipcError.ts'

export const SETBACK_TEXTS = {
  notTranscribed: 'recording:stopFailedKept',
  savedInPart: 'recording:savedInPart',
  savedWithoutAudio: 'recording:savedWithoutAudio',
  unsaved: 'recording:saveFailedRescued',
  unsavedWithNotes: 'recording:saveFailedRescuedNotes',
  notesOnly: 'recording:noAudioNotesRescued',
  waiting: 'recording:saveHeld',
  downloaded: 'recording:hostGoneDownloaded',
} as const satisfies Record<Setback, string>

const LOST_TEXTS = {
  transcribe: 'recording:stopFailed',
  save: 'recording:saveFailed',
} as const

export interface StopFailure {
  /** Without one, the recording is lost. */
  setback?: Setback
  message: () => string
}

/** What became of a recording whose stop failed, and how to tell the user. */
export function stopFailureOf(
  error: unknown,
  failedStep: keyof typeof LOST_TEXTS,
  hasNotes: boolean,
): StopFailure {
  const text = messageOf(error)
  // The main process had the tracks, with all that it needs to go on at its next start.
  if (text === HOST_GONE) {
    return { setback: 'waiting', message: () => i18n.t('recording:hostGoneStopped') }
  }
  const setback = setbackOf(text, hasNotes)
  const key = setback ? SETBACK_TEXTS[setback] : LOST_TEXTS[failedStep]
  // The other texts say themselves what the user can do.
  const needsCause = !setback || setback === 'notTranscribed'
  return {
    setback,
    message: () => (needsCause ? withMendableCause(i18n.t(key), error) : i18n.t(key)),
  }
}
