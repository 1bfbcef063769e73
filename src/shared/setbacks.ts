/**
 * What can become of a stopped recording in place of the meeting that the user wanted. Only an error's
 * message reaches the page, so its end says which.
 */
const MARKS = {
  /** A meeting without its words, which offers to try again. */
  notTranscribed: ' [recording_kept]',
  /** A meeting without its end, which had not arrived. */
  savedInPart: ' [recording_in_part]',
  /** A meeting with its words. Its audio lies among the unsaved recordings. */
  savedWithoutAudio: ' [recording_without_audio]',
  /** It lies among the unsaved recordings, to be imported again. */
  unsaved: ' [recording_rescued]',
  /** An error says no more, as the page that has stopped it knows of its notes. */
  unsavedWithNotes: ' [recording_rescued]',
  /** It had no sound. Its title and notes lie in the same place. */
  notesOnly: ' [notes_rescued]',
  /** Nothing could take it yet. It is tried again soon, and at each start if a disk has it. */
  waiting: ' [recording_held]',
  /** The main process was gone, and the browser has downloaded it. */
  downloaded: ' [recording_downloaded]',
} as const

export type Setback = keyof typeof MARKS

export const withSetback = (message: string, setback: Setback) => message + MARKS[setback]

export function setbackOf(message: string, hasNotes: boolean): Setback | undefined {
  // The type of a list of keys forgets which they are.
  const setbacks = Object.keys(MARKS) as Setback[]
  const setback = setbacks.find((one) => message.endsWith(MARKS[one]))
  return setback === 'unsaved' && hasNotes ? 'unsavedWithNotes' : setback
}
