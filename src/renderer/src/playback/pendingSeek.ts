import type { PlaybackAudio } from './session.ts'

const HAVE_METADATA = 1

type SeekableAudioElement = EventTarget & Pick<PlaybackAudio, 'readyState' | 'currentTime'>

/** Seeks now, or as soon as the element knows its length. Gives the way to call it off. */
export function applyPendingSeek(
  audio: SeekableAudioElement,
  seconds: number,
  onApplied: () => void,
): () => void {
  function apply(): void {
    audio.currentTime = seconds
    onApplied()
  }

  if (audio.readyState >= HAVE_METADATA) apply()
  else audio.addEventListener('loadedmetadata', apply, { once: true })
  return () => audio.removeEventListener('loadedmetadata', apply)
}
