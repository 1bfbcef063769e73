import type { Segment, Speaker } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'
import { paletteColor } from '../../../shared/meetings/palette.ts'
import type { DiarSegment, WordTs } from '../records.ts'
import type { Wav } from '../wav.ts'
import { applyCorrections, type Corrections } from './corrections.ts'
import { transcribeWithWords } from './decode.ts'
import type { SherpaRecognizer } from './recognizer.ts'
import { finalWordSpeakers, toRuns } from './speakerLabels.ts'
import { mergeAdjacentSegments } from './turns.ts'

interface Utterance {
  label: number
  startSec: number
  text: string
}

interface BuildSegmentsParams {
  wav: Wav
  diarSegments: readonly DiarSegment[]
  recognizer: SherpaRecognizer
  corrections: Corrections
}

function toSegments(utterances: Utterance[], corrections: Corrections): Segment[] {
  return utterances
    .map((spoken) => ({ ...spoken, text: applyCorrections(spoken.text, corrections).trim() }))
    .filter(({ text }) => text !== '')
    .map(({ label, startSec, text }, index) => ({
      id: `g${index + 1}`,
      speakerId: `s${label + 1}`,
      tc: formatNoteTc(startSec),
      text,
    }))
}

/** Cuts the words into segments wherever the speaker changes. Without turns there is one. */
export function assignSpeakers(
  words: readonly WordTs[],
  diarSegments: readonly DiarSegment[],
  corrections: Corrections,
  ceiling: number | null = null,
): Segment[] {
  const runs = toRuns(finalWordSpeakers(words, diarSegments, ceiling))
  const utterances = runs.map(({ label, first, length }) => {
    const spoken = words.slice(first, first + length)
    const text = spoken.map((word) => word.text).join(' ')
    return { label, startSec: spoken[0]?.startSec ?? 0, text }
  })
  return toSegments(utterances, corrections)
}

/** The costly way, for audio that gave no timed words: recognises every turn by itself. */
export async function buildSegments(params: BuildSegmentsParams): Promise<Segment[]> {
  const { wav, diarSegments, recognizer, corrections } = params
  const wholeRecording = { start: 0, end: wav.length / wav.sampleRate, speaker: 0 }
  const turns = diarSegments.length > 0 ? mergeAdjacentSegments(diarSegments) : [wholeRecording]

  const utterances: Utterance[] = []
  for (const { start, end, speaker } of turns) {
    const first = Math.max(0, Math.floor(start * wav.sampleRate))
    const last = Math.ceil(end * wav.sampleRate)
    const { text } = await transcribeWithWords(recognizer, wav, first, last)
    utterances.push({ label: speaker, startSec: start, text })
  }
  return toSegments(utterances, corrections)
}

export function buildSpeakers(segments: readonly Segment[]): Speaker[] {
  return [...new Set(segments.map((segment) => segment.speakerId))]
    .sort((a, b) => Number(a.slice(1)) - Number(b.slice(1)))
    .map((id, position) => ({ id, name: `Спикер ${position + 1}`, color: paletteColor(position) }))
}
