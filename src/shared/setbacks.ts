/** What can become of a stopped recording in place of the meeting that the user wanted. */
export const SETBACKS = [
  /** A meeting without its words, which offers to try again. */
  'notTranscribed',
  /** A meeting without its end, which had not arrived. */
  'savedInPart',
  /** It lies among the unsaved recordings, to be imported again. */
  'unsaved',
  'unsavedWithNotes',
  /** It had no sound. Its title and notes lie in the same place. */
  'notesOnly',
  /** Nothing could take it yet. It is tried again soon, and at the next start. */
  'waiting',
  /** The main process was gone, and the browser has downloaded it. */
  'downloaded',
] as const

export type Setback = (typeof SETBACKS)[number]

const markOf = (setback: Setback) => ` [recording_${setback}]`

/** Only an error's message reaches the page, so its end says what became of the recording. */
export const withSetback = (message: string, setback: Setback) => message + markOf(setback)

export const setbackOf = (message: string) =>
  SETBACKS.find((setback) => message.endsWith(markOf(setback)))
