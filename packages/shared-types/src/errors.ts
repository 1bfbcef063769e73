/**
 * Every cancelled background job rejects with this message. Crossing to the UI wraps it in more
 * words, so look for it inside a message rather than comparing.
 */
export const WORKER_CANCELLED_MSG = 'asr worker job cancelled'

/** Speech work that finds no models fails with this message. */
export const MODELS_MISSING_MSG = 'Kelo: models are not ready'

/** The name of the error with which capture fails when system audio is refused. */
export const CAPTURE_ERROR_SYSTEM_AUDIO_DENIED = 'SystemAudioDeniedError'
