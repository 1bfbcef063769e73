/*
 * Checks the speaker error score on short strings, one character per word, and the word list's way
 * from export through hand editing to the join.
 */
import { expect, test } from 'vitest'
import { formatEvalTsv, joinByIdx, parseEvalTsv } from './evalTsv.ts'
import { scoreDiarization } from './score.ts'

// Ten labels in the last row exceed the brute-force limit of 8, so the greedy pairing runs: label
// a takes A with two words and loses the final J, 1 word of 20.
test.each([
  ['xxyyxz', 'AABBAC', 6, 0, 0],
  ['112233', 'AAAABB', 6, 1, 2 / 6],
  ['111111', 'ABBBBC', 6, 2, 2 / 6],
  ['1122z', 'AABB ', 4, 0, 0],
  ['12', '  ', 0, 0, 0],
  // Taking the largest overlap first would match only three words.
  ['1111122', 'AAABBAA', 7, 0, 3 / 7],
  ['abcdefghijabcdefghia', 'ABCDEFGHIJABCDEFGHIJ', 20, 0, 1 / 20],
])('scores %s against "%s"', (predicted, correct, words, countError, wordErrorRate) => {
  const rows = [...predicted].map((label, i) => ({ predicted: label, correct: correct.charAt(i) }))
  expect(scoreDiarization(rows)).toMatchObject({
    words,
    countError,
    wordErrorRate: expect.closeTo(wordErrorRate),
  })
})

test('an exported file is joined by word with a reference that was edited by hand', () => {
  const exported = formatEvalTsv([
    { idx: 0, tc: '00:01', word: 'по\t\nлам', predicted: 's1', correct: '' },
    { idx: 1, tc: '00:02', word: 'да', predicted: 's2', correct: '' },
  ])
  expect(exported).toBe(
    'idx\ttc\tword\tpredicted\tcorrect\n0\t00:01\tпо лам\ts1\t\n1\t00:02\tда\ts2\t\n',
  )

  // Index 2 has no prediction and drops out, and the result follows the order of the reference,
  // not of the export.
  const reference = parseEvalTsv('# Anna\r\n 1 \t\t\t\t B \textra\r\n\r\n0\r\n2\t\t\t\tB')
  expect(joinByIdx(reference, parseEvalTsv(exported))).toEqual([
    { predicted: 's2', correct: 'B' },
    { predicted: 's1', correct: '' },
  ])
})
