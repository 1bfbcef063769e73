import {
  type MeetingNote,
  NOTES_RESCUED_MARK,
  RECORDING_HELD_MARK,
  RECORDING_KEPT_MARK,
  RECORDING_RESCUED_MARK,
} from '@kelo/shared-types'
import { HOST_GONE } from '../../../../shared/browserHost/protocol.ts'
import { DOWNLOADED_MARK } from '../../audio/downloadRecording.ts'
import { i18n } from '../../i18n/i18n.ts'
import { withMendableCause } from '../../lib/errors/fixedFailure.ts'
import { messageOf } from '../../lib/errors/ipcError.ts'

export interface StopFailure {
  /** Kept: as a meeting without a transcript. Rescued: as a file among the unsaved recordings. */
  recording: 'kept' | 'rescued' | 'lost'
  message: () => string
}

const LOST_TEXTS = {
  transcribe: 'recording:stopFailed',
  save: 'recording:saveFailed',
} as const

/** How an error ends after which no audio is lost, though the meeting is not there yet. */
const SAFE_TEXTS = [
  [RECORDING_HELD_MARK, 'recording:saveHeld'],
  [DOWNLOADED_MARK, 'recording:hostGoneDownloaded'],
  // The main process had the tracks, with all that it needs to go on at its next start.
  [HOST_GONE, 'recording:hostGoneStopped'],
  [NOTES_RESCUED_MARK, 'recording:noAudioNotesRescued'],
] as const

export function rescuedText(hasNotes: boolean): string {
  return i18n.t(hasNotes ? 'recording:saveFailedRescuedNotes' : 'recording:saveFailedRescued')
}

/** What became of a recording whose stop failed, and how to tell the user. */
export function stopFailureOf(
  error: unknown,
  failedStep: keyof typeof LOST_TEXTS,
  notes: readonly MeetingNote[],
): StopFailure {
  const text = messageOf(error)
  if (text.endsWith(RECORDING_RESCUED_MARK)) {
    return { recording: 'rescued', message: () => rescuedText(notes.length > 0) }
  }
  const [, safeText] = SAFE_TEXTS.find(([ending]) => text.endsWith(ending)) ?? []
  if (safeText) return { recording: 'rescued', message: () => i18n.t(safeText) }
  if (text.endsWith(RECORDING_KEPT_MARK)) {
    return {
      recording: 'kept',
      message: () => withMendableCause(i18n.t('recording:stopFailedKept'), error),
    }
  }
  return {
    recording: 'lost',
    message: () => withMendableCause(i18n.t(LOST_TEXTS[failedStep]), error),
  }
}
