/** The best pairing of more labels than this, on either side, is only approximated. */
const BRUTE_FORCE_MAX_K = 8

export interface ScoreRow {
  predicted: string
  /** The reference label. A word without one is not scored. */
  correct: string
}

export interface DiarizationScore {
  words: number
  predictedK: number
  correctK: number
  countError: number
  /** The share of words with the wrong speaker, once the labels are paired as well as can be. */
  wordErrorRate: number
}

/** For each predicted label, how many words it shares with each reference label. */
type Overlaps = number[][]

/** Pairs every row with a column of its own; there must be no more rows than columns. */
function bestTotal([row, ...rest]: Overlaps, freeColumns: number[]): number {
  if (!row) return 0
  const totals = freeColumns.map((column) => {
    const others = freeColumns.filter((free) => free !== column)
    return (row[column] ?? 0) + bestTotal(rest, others)
  })
  return Math.max(...totals)
}

function greedyTotal(overlaps: Overlaps): number {
  const pairs = overlaps
    .flatMap((counts, row) => counts.map((count, column) => ({ row, column, count })))
    .sort((a, b) => b.count - a.count)
  const takenRows = new Set<number>()
  const takenColumns = new Set<number>()
  let total = 0
  for (const { row, column, count } of pairs) {
    if (takenRows.has(row) || takenColumns.has(column)) continue
    takenRows.add(row)
    takenColumns.add(column)
    total += count
  }
  return total
}

/** Compares speaker labels with a reference made by a person. Their names play no part. */
export function scoreDiarization(rows: readonly ScoreRow[]): DiarizationScore {
  const scored = rows
    .map(({ predicted, correct }) => ({ predicted, correct: correct.trim() }))
    .filter((row) => row.correct !== '')
  const byPrediction = Map.groupBy(scored, (row) => row.predicted)
  const references = [...new Set(scored.map((row) => row.correct))]
  const overlaps = [...byPrediction.values()].map((group) =>
    references.map((label) => group.filter((row) => row.correct === label).length),
  )

  // Surplus predicted labels are paired with columns that do not exist, which counts nothing.
  const size = Math.max(overlaps.length, references.length)
  const agreeing =
    size <= BRUTE_FORCE_MAX_K ? bestTotal(overlaps, [...Array(size).keys()]) : greedyTotal(overlaps)

  return {
    words: scored.length,
    predictedK: overlaps.length,
    correctK: references.length,
    countError: Math.abs(overlaps.length - references.length),
    wordErrorRate: scored.length === 0 ? 0 : 1 - agreeing / scored.length,
  }
}
