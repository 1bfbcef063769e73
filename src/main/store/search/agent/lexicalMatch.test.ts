/*
 * Runs matchers from `buildLexicalMatchers` through `rankByLexicalMatch` on small in-memory rows,
 * pinning first what counts as a match, then the ranking, then the caps on matchers.
 */
import { expect, test } from 'vitest'
import { buildLexicalMatchers, rankByLexicalMatch } from './lexicalMatch.ts'

// In the last case the blank term and phrase are dropped, and the dot in "a.b" is escaped, so it
// cannot match the hyphen.
test.each([
  ['Наймом займёмся', ['найм'], [], true],
  ['план/найм', ['найм'], [], true],
  ['Перенайм оборудования', ['найм'], [], false],
  ['Позвони Сергею', ['серге'], [], true],
  ['Рост продаж', ['ростов'], [], false],
  ['Синк по api', [], ['API'], true],
  ['Синк по apis', [], ['API'], false],
  ['Апрельский синк (команда', [], [' Синк (команда '], true],
  ['a-b', [''], ['a.b', ' '], false],
])('matches "%s" against %j and %j: %s', (text, terms, phrases, matches) => {
  const ids = rankByLexicalMatch([{ id: 'm', text }], buildLexicalMatchers(terms, phrases), 50)
  expect(ids).toEqual(matches ? ['m'] : [])
})

test('ranks by distinct matchers, then position, then row order, and cuts afterwards', () => {
  // "both" has two matchers; "first" and "repeats" tie at position 0, as repeats add nothing;
  // "late" matches at 8 and is cut.
  const rows = [
    { id: 'late', text: 'итоги и бюджет' },
    { id: 'first', text: 'бюджет' },
    { id: 'repeats', text: 'бюджет, бюджетный' },
    { id: 'both', text: 'годовой бюджет, новый план' },
  ]
  const matchers = buildLexicalMatchers(['бюджет', 'план'], [])
  expect(rankByLexicalMatch(rows, matchers, 3)).toEqual(['both', 'first', 'repeats'])
})

test('keeps the first sixteen terms and the first sixteen phrases', () => {
  const words = (prefix: string) => Array.from({ length: 40 }, (_, n) => `${prefix}${n}x`)
  // Indexes start at 0, so 15 is the sixteenth and last kept.
  const rows = ['t15x', 't16x', 'p15x', 'p16x'].map((text) => ({ id: text, text }))
  const matchers = buildLexicalMatchers(words('t'), words('p'))
  expect(rankByLexicalMatch(rows, matchers, 50)).toEqual(['t15x', 'p15x'])
})
