import { expect, test } from 'vitest'
import type { WordTs } from '../records.ts'
import {
  dissolveMicroSpeakers,
  finalWordSpeakers,
  foldToCeiling,
  smoothSpeakerIslands,
} from './speakerLabels.ts'
import { mergeAdjacentSegments, speakerFinder } from './turns.ts'

const labelsOf = (digits: string) => [...digits].map(Number)
const turn = (start: number, end: number, speaker: number) => ({ start, end, speaker })
const backToBack = (count: number, seconds: number): WordTs[] =>
  Array.from({ length: count }, (_, i) => ({
    text: 'да',
    startSec: i * seconds,
    endSec: (i + 1) * seconds,
  }))

test.each([
  ['a short gap', [turn(0, 2, 0), turn(2.5, 4, 0)], [turn(0, 4, 0)]],
  ['a nested turn', [turn(0, 10, 0), turn(2, 3, 0)], [turn(0, 10, 0)]],
  ['a whole second apart', [turn(0, 2, 0), turn(3, 4, 0)], [turn(0, 2, 0), turn(3, 4, 0)]],
  ['two speakers', [turn(0, 2, 0), turn(2, 4, 1)], [turn(0, 2, 0), turn(2, 4, 1)]],
])('joins turns: %s', (_, turns, joined) => {
  expect(mergeAdjacentSegments(turns.map((t) => Object.freeze(t)))).toEqual(joined)
})

test.each([
  [4.5, 3],
  [6, 1],
  [7.5, 1],
  [8, 2],
])('a word centred on %d s goes to the first turn around it, else the nearest', (at, speaker) => {
  const word = { text: 'да', startSec: at - 0.5, endSec: at + 0.5 }
  expect(speakerFinder([turn(0, 5, 3), turn(4, 6, 1), turn(9, 15, 2)])(word)).toBe(speaker)
})

test.each([
  ['00011000', 0.3, '00000000'],
  ['01010', 0.3, '00000'],
  ['10001', 0.5, '10001'],
  ['0110', 0.5, '0110'],
  ['011110', 0.2, '011110'],
  ['00122', 0.3, '00122'],
])('smooths islands in %s with words of %d s to %s', (labels, seconds, smoothed) => {
  const words = backToBack(labels.length, seconds)
  expect(smoothSpeakerIslands(labelsOf(labels), words).join('')).toBe(smoothed)
})

test.each([
  ['20001112', '00001111'],
  ['23000111', '00000111'],
  ['0001', '0001'],
])('dissolves the speakers of under three words in %s to %s', (labels, dissolved) => {
  expect(dissolveMicroSpeakers(labelsOf(labels), 3).join('')).toBe(dissolved)
})

test.each([
  ['0122', null, '0122'],
  ['000111', 2, '000111'],
  ['0011', 0, '0000'],
  ['00000123', 2, '00000022'],
  ['1000222', 2, '0000222'],
])('folds %s to a ceiling of %s as %s', (labels, ceiling, folded) => {
  expect(foldToCeiling(labelsOf(labels), ceiling).join('')).toBe(folded)
})

test.each([
  ['777773333355555', null, '000001111122222'],
  ['7777773333355555', 2, '0000001111111111'],
  ['00011000', null, '00000000'],
  ['00000111122222', null, '00000000011111'],
])('raw speakers %s with a ceiling of %s end as %s', (raw, ceiling, final) => {
  const words = backToBack(raw.length, 0.3)
  const turns = labelsOf(raw).map((speaker, i) => turn(i * 0.3, (i + 1) * 0.3, speaker))
  expect(finalWordSpeakers(words, turns, ceiling).join('')).toBe(final)
})
