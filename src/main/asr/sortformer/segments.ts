import type { DiarSegment } from '../records.ts'
import { NUM_SPEAKERS } from './cacheConfig.ts'
import { HOP, SAMPLE_RATE } from './features.ts'

const SPEECH_THRESHOLD = 0.5
const FRAMES_PER_SEC = SAMPLE_RATE / HOP

/** One turn for every stretch in which a slot is on. Nothing is smoothed, and turns may overlap. */
export function probsToSegments(
  probs: Float32Array,
  numFrames: number,
  threshold = SPEECH_THRESHOLD,
  numSpeakers = NUM_SPEAKERS,
): DiarSegment[] {
  const turns: DiarSegment[] = []
  for (let speaker = 0; speaker < numSpeakers; speaker += 1) {
    let onSince: number | null = null
    for (let frame = 0; frame <= numFrames; frame += 1) {
      const isOn = frame < numFrames && (probs[frame * numSpeakers + speaker] ?? 0) > threshold
      if (isOn) {
        onSince ??= frame
      } else if (onSince !== null) {
        turns.push({ start: onSince / FRAMES_PER_SEC, end: frame / FRAMES_PER_SEC, speaker })
        onSince = null
      }
    }
  }
  return turns.sort((a, b) => a.start - b.start || a.speaker - b.speaker)
}
