/*
 * Rebuilds a transcript from audio and speaker turns, without word times. Neighbouring turns are
 * merged, then decoded one after another, and each text goes to toSegments with its turn's speaker
 * and start.
 */
import type { Segment } from '@kelo/shared-types'
import type { DiarSegment } from '../records.ts'
import type { Corrections } from '../speakers/corrections.ts'
import { toSegments, type Utterance } from '../speakers/segments.ts'
import { mergeAdjacentSegments } from '../speakers/turns.ts'
import type { Wav } from '../wav.ts'
import { transcribeWithWords } from './decode.ts'
import type { SherpaRecognizer } from './recognizer.ts'

interface BuildSegmentsParams {
  wav: Wav
  diarSegments: readonly DiarSegment[]
  recognizer: SherpaRecognizer
  corrections: Corrections
}

/** The costly way, for audio that gave no timed words: recognises every turn by itself. */
export async function buildSegments(params: BuildSegmentsParams): Promise<Segment[]> {
  const { wav, diarSegments, recognizer, corrections } = params
  const wholeRecording = { start: 0, end: wav.length / wav.sampleRate, speaker: 0 }
  // With no turns, the whole recording counts as one turn of speaker 0.
  const turns = diarSegments.length > 0 ? mergeAdjacentSegments(diarSegments) : [wholeRecording]

  const utterances: Utterance[] = []
  for (const { start, end, speaker } of turns) {
    // Rounding outwards keeps the samples at both edges; an end past the recording is clipped by
    // wav.read.
    const first = Math.max(0, Math.floor(start * wav.sampleRate))
    const last = Math.ceil(end * wav.sampleRate)
    const { text } = await transcribeWithWords(recognizer, wav, first, last)
    utterances.push({ label: speaker, startSec: start, text })
  }
  return toSegments(utterances, corrections)
}
