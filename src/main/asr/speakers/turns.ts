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

/**
 * Finds the speaker of the first turn that holds a word's midpoint, or else of the nearest turn.
 * The turns are in the order of their starts.
 */
export function speakerFinder(turns: readonly DiarSegment[]): (word: WordTs) => number {
  // Of the turns up to each one, the first that lasts longest.
  const longest: DiarSegment[] = []
  for (const turn of turns) {
    const before = longest.at(-1)
    longest.push(before && before.end >= turn.end ? before : turn)
  }

  return ({ startSec, endSec }) => {
    const midpoint = (startSec + endSec) / 2
    const index = firstIndex(longest, ({ end }) => end >= midpoint)
    const before = longest[index - 1]
    const turn = turns[index]
    if (!turn || !before) return (turn ?? before)?.speaker ?? 0
    return turn.start <= midpoint || turn.start - midpoint < midpoint - before.end
      ? turn.speaker
      : before.speaker
  }
}

/** Where a list begins to pass a test that all of its later items pass too. */
function firstIndex<T>(items: readonly T[], passes: (item: T) => boolean): number {
  let from = 0
  let to = items.length
  while (from < to) {
    const middle = (from + to) >> 1
    // The index lies between the two bounds.
    if (passes(items[middle] as T)) to = middle
    else from = middle + 1
  }
  return from
}

export function sortByStart(turns: readonly DiarSegment[]): DiarSegment[] {
  return turns.toSorted((a, b) => a.start - b.start)
}

/** Numbers the speakers 0, 1, 2, … as they first speak. The turns keep their order. */
export function renumberByFirstAppearance(turns: readonly DiarSegment[]): DiarSegment[] {
  const order = [...new Set(sortByStart(turns).map((turn) => turn.speaker))]
  return turns.map((turn) => ({ ...turn, speaker: order.indexOf(turn.speaker) }))
}
