// Measures how well speakers are told apart: `export` labels every recognised word of a recording,
// a person corrects a copy, and `score` compares the two.

import { parseOptions, runProgram } from './commandLine.ts'
import { exportLabels } from './exportLabels.ts'
import { scoreLabels } from './scoreLabels.ts'

const USAGE = `diarization-eval — dev-only diarization export/score
  export --wav <file.wav|dir> --out <dir outside repo> [--ceiling N] [--models <dir>] [--diar-dir <dir>]
  score  --pred <dir|file.tsv> [--pred ...] [--ref <reference.tsv>]`

await runProgram('diarization-eval', ([command = '--help', ...args]) => {
  if (command === 'export') return exportLabels(parseOptions(args))
  if (command === 'score') return scoreLabels(parseOptions(args))
  console.log(USAGE)
  if (command !== '--help' && command !== '-h') process.exitCode = 1
})
