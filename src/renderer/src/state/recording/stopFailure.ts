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
  message: string
}

const LOST_TEXTS = {
  transcribe: 'recording:stopFailed',
  save: 'recording:saveFailed',
} as const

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
    return { recording: 'rescued', message: rescuedText(notes.length > 0) }
  }
  if (text.endsWith(RECORDING_HELD_MARK)) {
    return { recording: 'rescued', message: i18n.t('recording:saveHeld') }
  }
  if (text.endsWith(DOWNLOADED_MARK)) {
    return { recording: 'rescued', message: i18n.t('recording:hostGoneDownloaded') }
  }
  // It had the tracks, with all that it needs to go on at its next start.
  if (text === HOST_GONE) {
    return { recording: 'rescued', message: i18n.t('recording:hostGoneStopped') }
  }
  if (text.endsWith(NOTES_RESCUED_MARK)) {
    return { recording: 'rescued', message: i18n.t('recording:noAudioNotesRescued') }
  }
  if (text.endsWith(RECORDING_KEPT_MARK)) {
    return {
      recording: 'kept',
      message: withMendableCause(i18n.t('recording:stopFailedKept'), error),
    }
  }
  return { recording: 'lost', message: withMendableCause(i18n.t(LOST_TEXTS[failedStep]), error) }
}
