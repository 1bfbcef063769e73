import {
  type Meeting,
  NOTES_RESCUED_MARK,
  RECORDING_HELD_MARK,
  RECORDING_KEPT_MARK,
  RECORDING_RESCUED_MARK,
  WORKER_CANCELLED_MSG,
} from '@kelo/shared-types'
import type { RescuedRecording } from '../../shared/api/index.ts'
import { errorMessage } from '../../shared/errors.ts'

/** What became of a stopped recording. A cause says why it was not what the user wanted. */
export type Ending =
  /** Its audio is missing if that could not be copied, and lies among the unsaved recordings. */
  | { fate: 'transcribed'; meeting: Meeting; cause?: undefined }
  /** With a cause, the meeting offers to try its transcription again. */
  | { fate: 'audioOnly'; meeting: Meeting; cause?: unknown }
  /** It lies among the unsaved recordings, with its title and notes. */
  | { fate: 'unsaved'; cause: unknown }
  /** It had no sound. Its title and notes lie in the same place. */
  | { fate: 'notesOnly'; cause: unknown }
  /** Nothing could take it yet. It is tried again soon, and at the next start. */
  | { fate: 'waiting'; cause: unknown }
  /** By the user's word, or else there was nothing in it. */
  | { fate: 'discarded'; cause?: unknown }

const MARKS = {
  transcribed: '',
  audioOnly: RECORDING_KEPT_MARK,
  unsaved: RECORDING_RESCUED_MARK,
  notesOnly: NOTES_RESCUED_MARK,
  waiting: RECORDING_HELD_MARK,
  discarded: '',
} as const

/** Only an error's message reaches the page, which reads the fate from its end. */
export function failureOf({ fate, cause }: Ending): Error {
  const message = cause ? errorMessage(cause) : WORKER_CANCELLED_MSG
  return new Error(message + MARKS[fate], { cause })
}

/** The answer to the page that asked for the meeting. */
export function meetingOf(ending: Ending): Meeting {
  if ('meeting' in ending && !ending.cause) return ending.meeting
  throw failureOf(ending)
}

/** What to tell a page that did not ask, if anything. */
export function newsOf(ending: Ending, isPart = false): Pick<RescuedRecording, 'outcome'> | null {
  if (ending.fate === 'unsaved') return {}
  if (ending.fate === 'notesOnly') return { outcome: 'noAudio' }
  if (!('meeting' in ending)) return null
  if (isPart) return { outcome: 'savedInPart' }
  return ending.cause ? { outcome: 'notTranscribed' } : null
}
