import type { Segment, Speaker } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'
import { paletteColor } from '../../../shared/meetings/palette.ts'
import type { DiarizationResult, DiarSegment, WordTs } from '../records.ts'
import { applyCorrections, type Corrections } from './corrections.ts'
import { finalWordSpeakers, toRuns } from './speakerLabels.ts'

export interface Utterance {
  label: number
  startSec: number
  text: string
}

export function toSegments(utterances: Utterance[], corrections: Corrections): Segment[] {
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

function buildSpeakers(segments: readonly Segment[]): Speaker[] {
  return [...new Set(segments.map((segment) => segment.speakerId))]
    .sort((a, b) => Number(a.slice(1)) - Number(b.slice(1)))
    .map((id, position) => ({ id, name: `Спикер ${position + 1}`, color: paletteColor(position) }))
}

export function withSpeakers(segments: Segment[]): DiarizationResult {
  return { segments, speakers: buildSpeakers(segments) }
}
