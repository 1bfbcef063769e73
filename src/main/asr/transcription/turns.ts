import type { DiarSegment, WordTs } from '../records.ts'

const MERGE_GAP_SEC = 1

/** Joins neighbouring turns of one speaker that are less than a second apart. */
export function mergeAdjacentSegments(turns: readonly DiarSegment[]): DiarSegment[] {
  const merged: DiarSegment[] = []
  for (const turn of turns) {
    const last = merged.at(-1)
    if (last?.speaker === turn.speaker && turn.start - last.end < MERGE_GAP_SEC) {
      // Once speakers have been folded together, one turn can lie inside the other.
      last.end = Math.max(last.end, turn.end)
    } else {
      merged.push({ ...turn })
    }
  }
  return merged
}

/** The speaker of the first turn that holds the word's midpoint, or else of the nearest turn. */
export function speakerForWord(word: WordTs, turns: readonly DiarSegment[]): number {
  const midpoint = (word.startSec + word.endSec) / 2
  let nearest = { speaker: 0, distance: Number.POSITIVE_INFINITY }
  for (const { start, end, speaker } of turns) {
    const distance = Math.max(start - midpoint, midpoint - end)
    if (distance <= 0) return speaker
    if (distance < nearest.distance) nearest = { speaker, distance }
  }
  return nearest.speaker
}

export function sortByStart(turns: readonly DiarSegment[]): DiarSegment[] {
  return turns.toSorted((a, b) => a.start - b.start)
}

/** Numbers the speakers 0, 1, 2, … as they first speak. The turns keep their order. */
export function renumberByFirstAppearance(turns: readonly DiarSegment[]): DiarSegment[] {
  const order = [...new Set(sortByStart(turns).map((turn) => turn.speaker))]
  return turns.map((turn) => ({ ...turn, speaker: order.indexOf(turn.speaker) }))
}
