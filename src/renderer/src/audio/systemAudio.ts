import { errorName } from '../../../shared/errors.ts'
import { isWindows } from '../lib/browser/platform.ts'

/** None of these proves a refusal, so none of them blocks a recording. */
type AccessUnknownReason = 'threw' | 'not_allowed' | 'no_track'

export type SystemAudioCheck =
  { access: 'granted' | 'denied' } | { access: 'unknown'; reason: AccessUnknownReason }

export type AccessState = SystemAudioCheck['access']

interface SystemAudio {
  verdict: SystemAudioCheck
  /** Only ever with "granted". */
  stream?: MediaStream
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** A bare `true` would treat the sound as a microphone's, and turn it down until no word is left. */
const UNPROCESSED = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }

async function requestSystemAudioStream(): Promise<MediaStream | undefined> {
  // Windows hands out the loopback device only together with a screen, which nobody reads.
  const request = { audio: UNPROCESSED, video: isWindows() }
  const stream = await navigator.mediaDevices.getDisplayMedia(request)
  for (const track of stream.getVideoTracks()) track.stop()
  return stream.getAudioTracks().length > 0 ? stream : undefined
}

/** Windows asks no consent, so there the meeting sound is a matter of best effort. */
async function acquireLoopback(): Promise<SystemAudio> {
  const verdict = { access: 'granted' } as const
  try {
    const stream = await requestSystemAudioStream()
    if (!stream) console.warn('Kelo: no system-audio track — recording mic only')
    return { verdict, stream }
  } catch (error) {
    console.warn('Kelo: system audio unavailable — recording mic only', error)
    return { verdict }
  }
}

async function acquireTap(): Promise<SystemAudio> {
  try {
    const stream = await requestSystemAudioStream()
    if (!stream) {
      console.warn('Kelo: system-audio request returned no audio track')
      return { verdict: { access: 'unknown', reason: 'no_track' } }
    }
    // The tap has no status to read. A refused one arrives without an error, already ended.
    if (stream.getAudioTracks()[0]?.readyState === 'ended') {
      stopTracks(stream)
      return { verdict: { access: 'denied' } }
    }
    return { verdict: { access: 'granted' }, stream }
  } catch (error) {
    const name = errorName(error)
    console.warn('Kelo: system-audio request failed:', name)
    const reason = name === 'NotAllowedError' ? 'not_allowed' : 'threw'
    return { verdict: { access: 'unknown', reason } }
  }
}

/** Opens the computer's own sound output and judges the outcome. Never rejects. */
export function acquireSystemAudio(): Promise<SystemAudio> {
  return isWindows() ? acquireLoopback() : acquireTap()
}

/** May show the system's consent prompt, so call it only from something the user did. */
export async function checkSystemAudioAccess(): Promise<SystemAudioCheck> {
  if (isWindows()) return { access: 'granted' }
  const { verdict, stream } = await acquireSystemAudio()
  if (stream) stopTracks(stream)
  return verdict
}
