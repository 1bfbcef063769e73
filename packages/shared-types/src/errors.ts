/**
 * Every cancelled background job rejects with this message. Crossing to the UI wraps it in more
 * words, so look for it inside a message rather than comparing.
 */
export const WORKER_CANCELLED_MSG = 'asr worker job cancelled'

/** Speech work that finds no models fails with this message. */
export const MODELS_MISSING_MSG = 'Kelo: models are not ready'

/** The name of the error with which capture fails when system audio is refused. */
export const CAPTURE_ERROR_SYSTEM_AUDIO_DENIED = 'SystemAudioDeniedError'

/** Ends the message of a failure after which the recording's audio lies in "unsaved-recordings". */
export const RECORDING_RESCUED_MARK = ' [recording_rescued]'

/** Ends the message of a stop that had no audio, after which the notes lie in the same folder. */
export const NOTES_RESCUED_MARK = ' [notes_rescued]'

/** Ends the message of a stop that waits in memory, since its audio could be written nowhere. */
export const RECORDING_HELD_MARK = ' [recording_held]'

/** Ends the message of a failed recognition whose recording was stored, to be transcribed later. */
export const RECORDING_KEPT_MARK = ' [recording_kept]'
