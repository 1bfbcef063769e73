import type { WordTs } from '../records.ts'
import type { RecognitionResult, SherpaRecognizer } from './recognizer.ts'

// The encoder's memory grows with the square of the window: about 1.7 GB at 30 s. Longer windows
// can abort the process while a video call runs, so measure under load before raising this.
const MAX_CHUNK_SEC = 30
// sherpa-onnx aborts the whole process on a handful of samples, and no word fits in them anyway.
const MIN_CHUNK_SEC = 0.1

/** The speech model reports no word starts; it marks a word's first token with a leading space. */
function wordBoundaries(tokens: string[], wordStarts: number[] = []): number[] {
  if (wordStarts.length > 0) return wordStarts
  return tokens.flatMap((token, index) => (index === 0 || token.startsWith(' ') ? [index] : []))
}

export function tokensToWords(result: RecognitionResult, offsetSec: number): WordTs[] {
  const { tokens, timestamps, durations } = result
  if (!tokens || !timestamps?.length) return []

  const starts = wordBoundaries(tokens, result.words)
  return starts.flatMap((first, position) => {
    const end = starts[position + 1] ?? tokens.length
    const text = first < 0 ? '' : tokens.slice(first, end).join('').trim()
    if (!text) return []

    const start = timestamps[first] ?? 0
    const lastStart = timestamps[end - 1] ?? start
    const endSec = lastStart + (durations?.[end - 1] ?? 0) + offsetSec
    return [{ text, startSec: start + offsetSec, endSec }]
  })
}

/** Decodes a recording window by window. Nothing is stitched across a window's edge. */
export function transcribeSamplesWithWords(
  recognizer: SherpaRecognizer,
  samples: Float32Array,
  sampleRate: number,
): { text: string; words: WordTs[] } {
  const windowLength = Math.floor(MAX_CHUNK_SEC * sampleRate)
  if (windowLength < 1) throw new Error(`Cannot recognise audio sampled at ${sampleRate} Hz`)

  const texts: string[] = []
  const words: WordTs[] = []
  for (let start = 0; start < samples.length; start += windowLength) {
    const window = samples.subarray(start, start + windowLength)
    if (window.length / sampleRate < MIN_CHUNK_SEC) break

    const stream = recognizer.createStream()
    stream.acceptWaveform({ samples: window, sampleRate })
    recognizer.decode(stream)
    const result = recognizer.getResult(stream)
    texts.push(result.text.trim())
    words.push(...tokensToWords(result, start / sampleRate))
  }
  return { text: texts.filter(Boolean).join(' '), words }
}

export function transcribeSamples(
  recognizer: SherpaRecognizer,
  samples: Float32Array,
  sampleRate: number,
): string {
  return transcribeSamplesWithWords(recognizer, samples, sampleRate).text
}
