// The file in which a person marks who really said each recognised word.

import type { ScoreRow } from './score.ts'

const EVAL_TSV_HEADER = ['idx', 'tc', 'word', 'predicted', 'correct'].join('\t')

export interface EvalTsvRow extends ScoreRow {
  /** The word's position in its recording. */
  idx: number
  tc: string
  word: string
}

export function formatEvalTsv(rows: readonly EvalTsvRow[]): string {
  const clean = (field: string) => field.replace(/[\t\r\n]+/g, ' ')
  const lines = rows.map(({ idx, tc, word, predicted, correct }) =>
    [idx, ...[tc, word, predicted, correct].map(clean)].join('\t'),
  )
  return `${[EVAL_TSV_HEADER, ...lines].join('\n')}\n`
}

/** Skips every line that does not begin with an index: the header, comments and blanks. */
export function parseEvalTsv(text: string): EvalTsvRow[] {
  return text.split(/\r?\n/).flatMap((line) => {
    const [idx = '', tc = '', word = '', predicted = '', correct = ''] = line.split('\t')
    if (!/^\d+$/.test(idx.trim())) return []
    return [{ idx: Number(idx), tc, word, predicted: predicted.trim(), correct: correct.trim() }]
  })
}

/** Pairs each reference row with the prediction for the same word, where there is one. */
export function joinByIdx(
  reference: readonly EvalTsvRow[],
  predictions: readonly EvalTsvRow[],
): ScoreRow[] {
  const labels = new Map(predictions.map((row) => [row.idx, row.predicted]))
  return reference.flatMap(({ idx, correct }) => {
    const predicted = labels.get(idx)
    return predicted === undefined ? [] : [{ predicted, correct }]
  })
}
