// Each stage takes one speaker label per word and returns a new list of the same length.

import type { DiarSegment, WordTs } from '../records.ts'
import { mergeAdjacentSegments, speakerFinder } from './turns.ts'

const ISLAND_MAX_SEC = 1
const ISLAND_MAX_WORDS = 3
// A count and not a share: someone who says 30 words in a long meeting is still a participant.
const MIN_SPEAKER_WORDS = 5

type Labels = readonly number[]

/** `length` consecutive words of one label, from the word at `first` on. */
interface Run {
  label: number
  first: number
  length: number
}

interface IslandParams {
  maxSec: number
  maxWords: number
}

export function toRuns(labels: Labels): Run[] {
  const runs: Run[] = []
  for (const [index, label] of labels.entries()) {
    const last = runs.at(-1)
    if (last?.label === label) last.length += 1
    else runs.push({ label, first: index, length: 1 })
  }
  return runs
}

function toLabels(runs: Run[]): number[] {
  return runs.flatMap(({ label, length }) => Array<number>(length).fill(label))
}

/** The speakers in order of first appearance. */
function tally(runs: Run[]): { label: number; words: number; lastRun: number }[] {
  const speakers = new Map<number, { label: number; words: number; lastRun: number }>()
  for (const [lastRun, { label, length }] of runs.entries()) {
    speakers.set(label, { label, words: (speakers.get(label)?.words ?? 0) + length, lastRun })
  }
  return [...speakers.values()]
}

/** Gives each run of a speaker to whoever spoke before it, or at the very start, after it. */
function foldSpeakerIntoAdjacent(runs: Run[], folded: number): void {
  let previous = runs.find((run) => run.label !== folded)?.label ?? folded
  for (const run of runs) {
    if (run.label === folded) run.label = previous
    previous = run.label
  }
}

/** A few quick words in the middle of someone else's speech are jitter of the diarizer. */
export function smoothSpeakerIslands(
  labels: Labels,
  words: readonly WordTs[],
  { maxSec, maxWords }: IslandParams = { maxSec: ISLAND_MAX_SEC, maxWords: ISLAND_MAX_WORDS },
): number[] {
  const runs = toRuns(labels)
  for (const [index, run] of runs.entries()) {
    const before = runs[index - 1]
    if (!before || before.label !== runs[index + 1]?.label || run.length > maxWords) continue

    const startSec = words[run.first]?.startSec ?? 0
    const endSec = words[run.first + run.length - 1]?.endSec ?? 0
    if (endSec - startSec < maxSec) run.label = before.label
  }
  return toLabels(runs)
}

/** Folds away speakers of fewer than `minWords` words, unless that would leave only one. */
export function dissolveMicroSpeakers(labels: Labels, minWords: number): number[] {
  const runs = toRuns(labels)
  const speakers = tally(runs)
  const micro = speakers.filter((speaker) => speaker.words < minWords)
  if (speakers.length - micro.length >= 2) {
    for (const { label } of micro) foldSpeakerIntoAdjacent(runs, label)
  }
  return toLabels(runs)
}

/** Folds away the speakers who say least until at most `ceiling` remain; null keeps them all. */
export function foldToCeiling(labels: Labels, ceiling: number | null): number[] {
  const runs = toRuns(labels)
  const allowed = Math.max(1, ceiling ?? Number.POSITIVE_INFINITY)
  for (;;) {
    const speakers = tally(runs).sort((a, b) => a.words - b.words || b.lastRun - a.lastRun)
    const [smallest] = speakers
    if (!smallest || speakers.length <= allowed) return toLabels(runs)
    foldSpeakerIntoAdjacent(runs, smallest.label)
  }
}

/** The speaker of every word, numbered 0, 1, 2, … in order of first appearance. */
export function finalWordSpeakers(
  words: readonly WordTs[],
  diarSegments: readonly DiarSegment[],
  ceiling: number | null,
): number[] {
  const turns = mergeAdjacentSegments(diarSegments)
  const raw = words.map(speakerFinder(turns))
  const smoothed = smoothSpeakerIslands(raw, words)
  const labels = foldToCeiling(dissolveMicroSpeakers(smoothed, MIN_SPEAKER_WORDS), ceiling)
  const order = [...new Set(labels)]
  return labels.map((label) => order.indexOf(label))
}
