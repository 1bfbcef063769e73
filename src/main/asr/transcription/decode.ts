import { setImmediate } from 'node:timers/promises'
import type { WordTs } from '../records.ts'
import type { Wav } from '../wav.ts'
import type { RecognitionResult, SherpaRecognizer, Waveform } from './recognizer.ts'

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

function recognizeWindow(recognizer: SherpaRecognizer, audio: Waveform): RecognitionResult {
  const stream = recognizer.createStream()
  stream.acceptWaveform(audio)
  recognizer.decode(stream)
  return recognizer.getResult(stream)
}

/**
 * Decodes a recording, or a stretch of it, window by window. Nothing is stitched across a window's
 * edge.
 */
export async function transcribeWithWords(
  recognizer: SherpaRecognizer,
  wav: Wav,
  from = 0,
  to = wav.length,
): Promise<{ text: string; words: WordTs[] }> {
  const { sampleRate } = wav
  const windowLength = Math.floor(MAX_CHUNK_SEC * sampleRate)
  if (windowLength < 1) throw new Error(`Cannot recognise audio sampled at ${sampleRate} Hz`)

  const texts: string[] = []
  const words: WordTs[] = []
  for (let start = from; start < to; start += windowLength) {
    const samples = wav.read(start, Math.min(start + windowLength, to))
    if (samples.length / sampleRate < MIN_CHUNK_SEC) break

    const result = recognizeWindow(recognizer, { samples, sampleRate })
    // A stream that is no longer used is freed only between two turns of the event loop.
    await setImmediate()
    texts.push(result.text.trim())
    words.push(...tokensToWords(result, (start - from) / sampleRate))
  }
  return { text: texts.filter(Boolean).join(' '), words }
}
