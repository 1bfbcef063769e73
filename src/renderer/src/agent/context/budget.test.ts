/*
 * Checks how many characters a model's window leaves for retrieved text, and how the history is
 * shortened when it leaves too few.
 */
import { expect, test } from 'vitest'
import { computeFragmentCharBudget, type FragmentCharBudgetInput } from './budget.ts'
import { truncateHistoryForBudget } from './history.ts'

const NOTHING_USED = { maxOutputTokens: 0, historyChars: 0, questionChars: 0 }

// At 2.5 characters a token, the first row reserves 256 tokens of margin and 1800 for 4500
// characters of prompt and tool; the other 17,944 make 44,860 characters. Each text is rounded up
// by itself, so two single characters cost 5.
test.each<[Partial<FragmentCharBudgetInput>, number]>([
  [{}, 44_860],
  [{ scopeKind: 'project' }, 44_860],
  [{ scopeKind: 'meeting' }, 47_960],
  [{ maxOutputTokens: 1000, historyChars: 500, questionChars: 100 }, 41_760],
  [{ historyChars: 1, questionChars: 1 }, 44_855],
  [{ scopeKind: 'meeting', attachedFileChars: 1 }, 47_957.5],
  [{ contextWindow: 4096, maxOutputTokens: 2048 }, 0],
  [{ contextWindow: 128_000 }, 50_000],
  [{ contextWindow: 128_000, attachedFileChars: 40_000 }, 9999],
  [{ contextWindow: 128_000, attachedFileChars: 50_000 }, 0],
])('a window of 20,000 tokens with %o leaves %d characters', (input, budget) => {
  expect(computeFragmentCharBudget({ contextWindow: 20_000, ...NOTHING_USED, ...input })).toBe(
    budget,
  )
})

const ROOMY = { contextWindow: 128_000, maxOutputTokens: 512, questionChars: 20 }
const turns = (count: number, a = 'а'.repeat(400)) =>
  Array.from({ length: count }, (_, at) => ({ q: `в${at}`, a }))

test('the history keeps its six newest turns, and says when it has lost anything', () => {
  const whole = turns(6, 'а'.repeat(2000))
  expect(truncateHistoryForBudget(whole, ROOMY)).toEqual({ history: whole, truncated: false })
  expect(truncateHistoryForBudget(turns(8), ROOMY)).toEqual({
    history: turns(8).slice(2),
    truncated: true,
  })
})

test('a long question or answer is cut, never through an emoji', () => {
  // The leading letter puts each emoji at an odd offset, so a cut at an even length would split
  // one; 1 + 999 × 2 gives 1999.
  const long = { q: `в${'😀'.repeat(1500)}`, a: 'а'.repeat(3000) }
  expect(truncateHistoryForBudget([long], ROOMY)).toEqual({
    history: [{ q: `в${'😀'.repeat(999)}`, a: `${'а'.repeat(2000)} [...truncated]` }],
    truncated: true,
  })
})

// For the whole base at 2500 tokens, two turns leave 295 characters, under the minimum of 500, and
// one leaves 697.5. At 2300 even one leaves only 197.5.
test.each([
  [2300, 'meeting', ['в0', 'в1']],
  [2500, 'whole-base', ['в1']],
  [2300, 'whole-base', []],
] as const)('old turns give way in %d tokens for %s', (contextWindow, scopeKind, kept) => {
  const input = { contextWindow, scopeKind, maxOutputTokens: 0, questionChars: 10 }
  const { history, truncated } = truncateHistoryForBudget(turns(2), input)
  expect(history.map(({ q }) => q)).toEqual(kept)
  expect(truncated).toBe(kept.length < 2)
})
