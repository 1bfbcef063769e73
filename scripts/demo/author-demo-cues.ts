// Prints the two lists of src/shared/demo/narration.ts from the transcript of a new demo recording,
// given as one array of segments per paragraph.

import fs from 'node:fs'
import type { NarrationHint } from '../../src/shared/demo/narration.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { twoDigits } from '../../src/shared/time.ts'

/**
 * Each segment needs a start in one of two forms, and a finite `startSec` wins over `tc`.
 */
export interface InputSegment {
  text: string
  startSec?: number
  tc?: string
}

/**
 * Matched to paragraphs by position, so the length of this list is also the number of paragraphs a
 * transcript must have. An undefined entry gives a cue without a hint.
 */
const PARAGRAPH_HINTS: (NarrationHint | undefined)[] = [
  undefined,
  { kind: 'ring', target: 'tab-transcript' },
  { kind: 'ring', target: 'tab-summary' },
  { kind: 'chain', chain: 'agent' },
  { kind: 'chain', chain: 'record' },
  undefined,
  { kind: 'ring', target: 'projects' },
  { kind: 'chain', chain: 'calendar' },
  { kind: 'ring', target: 'import' },
  { kind: 'chain', chain: 'support' },
]

function startOf(segment: InputSegment): number {
  const { startSec, tc = '' } = segment
  if (startSec !== undefined && Number.isFinite(startSec)) return startSec
  // Takes two or three parts, each after the first with exactly two digits. "1:02:03" is folded
  // from the left: 1, then 1 * 60 + 2 = 62, then 62 * 60 + 3 = 3723.
  if (/^\d+(:\d\d){1,2}$/.test(tc)) {
    return tc.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0)
  }
  throw new Error(`segment needs startSec (number) or tc ("MM:SS"): ${JSON.stringify(segment)}`)
}

function readParagraphs(groups: InputSegment[][]) {
  if (groups.length !== PARAGRAPH_HINTS.length) {
    throw new Error(`expected ${PARAGRAPH_HINTS.length} paragraphs, got ${groups.length}`)
  }
  // Below any possible start, so the first paragraph may begin at 0.
  let previousStart = Number.NEGATIVE_INFINITY
  return groups.map((segments, index) => {
    if (segments.length === 0) throw new Error(`paragraph ${index + 1} has no segments`)
    // The earliest segment counts, wherever it stands: starts of 4.2, 0 and 9 give 0. The texts,
    // however, are joined in the order given.
    const start = Math.min(...segments.map(startOf))
    if (start <= previousStart) {
      throw new Error(`paragraph ${index + 1} does not start after paragraph ${index}`)
    }
    previousStart = start

    // Rounded down, so that a cue never comes later than the speech it belongs to.
    const startSec = Math.floor(start)
    const clock = [Math.floor(startSec / 60), startSec % 60]
    const texts = segments.map(({ text }) => text.trim())
    return {
      startSec,
      tc: clock.map(twoDigits).join(':'),
      text: texts.filter(Boolean).join(' '),
      hint: PARAGRAPH_HINTS[index],
    }
  })
}

/**
 * Begins with a comma because it is appended right after the `startSec` value, as in `{ startSec:
 * 12, hint: { kind: "ring", target: "tab-transcript" } }`.
 */
function hintSource(hint: NarrationHint | undefined): string {
  if (!hint) return ''
  const fields = Object.entries(hint).map(([name, value]) => `${name}: "${value}"`)
  return `, hint: { ${fields.join(', ')} }`
}

/**
 * All paragraphs are checked before any source is built, so a bad transcript gives an error and no
 * partial output. `JSON.stringify` keeps quotes and line breaks in a text from ending its literal
 * early.
 */
export function buildSnippets(groups: InputSegment[][]): string {
  const paragraphs = readParagraphs(groups)
  return [
    '// TRANSCRIPT',
    'export const DEMO_PARAGRAPHS: readonly { tc: string; text: string }[] = [',
    ...paragraphs.map(
      ({ tc, text }) => `  {\n    tc: "${tc}",\n    text: ${JSON.stringify(text)},\n  },`,
    ),
    ']',
    '',
    '// DEMO_NARRATION_CUES',
    'export const DEMO_NARRATION_CUES: readonly NarrationCue[] = [',
    ...paragraphs.map(({ startSec, hint }) => `  { startSec: ${startSec}${hintSource(hint)} },`),
    ']',
    '',
    `// Last paragraph starts at ${paragraphs.at(-1)?.tc}; set DURATION_MIN to the WAV length rounded up to whole minutes.`,
    '',
  ].join('\n')
}

// Runs only when started as a script, so that a test can import `buildSnippets` without reading
// arguments.
if (import.meta.main) {
  try {
    // A bare `--` in front of the file name is skipped.
    const file = process.argv.slice(2).find((arg) => arg !== '--')
    if (!file) throw new Error('usage: author-demo-cues <segments.json>')
    process.stdout.write(buildSnippets(JSON.parse(fs.readFileSync(file, 'utf8'))))
  } catch (error) {
    // Covers an unreadable file and malformed JSON as well as a refused transcript. Only the
    // message is printed, on the error output, so the normal output stays empty.
    console.error(errorMessage(error))
    process.exitCode = 1
  }
}
