/*
 * Prints one row of scores for each predicted table. A reference is read once and joined to every
 * prediction by word index; without one, the rows go to the scorer as they are, with their own
 * corrections.
 */
import fs from 'node:fs'
import path from 'node:path'
import { joinByIdx, parseEvalTsv } from '../../src/main/asr/eval/evalTsv.ts'
import { scoreDiarization } from '../../src/main/asr/eval/score.ts'
import { filesAt, type Options, printRow } from './commandLine.ts'

const readRows = (file: string) => parseEvalTsv(fs.readFileSync(file, 'utf8'))

/** Scores each file against the reference or, without one, against its own last column. */
export function scoreLabels(options: Options): void {
  // Called only for its error: `all` gives an empty list for a missing option, which would print a
  // header and nothing else.
  options.required('--pred')
  const files = options.all('--pred').flatMap((target) => filesAt(target, '.tsv'))
  const referenceFile = options.optional('--ref')
  const reference = referenceFile === undefined ? undefined : readRows(referenceFile)

  printRow('file', 'words', 'predK', 'correctK', 'countErr', 'wordSpeakerErr')
  for (const file of files) {
    // The reference may lie among the predictions. Resolving both paths makes `out/ref.tsv` and
    // `./out/ref.tsv` equal.
    if (referenceFile && path.resolve(file) === path.resolve(referenceFile)) continue
    const rows = readRows(file)
    const score = scoreDiarization(reference ? joinByIdx(reference, rows) : rows)
    const { words, predictedK, correctK, countError, wordErrorRate } = score
    const percent = `${(wordErrorRate * 100).toFixed(1)}%`
    printRow(path.basename(file), words, predictedK, correctK, countError, percent)
  }
}
