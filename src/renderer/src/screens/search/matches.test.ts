/*
 * Checks where a query is marked in a text and which part of a long text is shown around it. The
 * cases cover case folding, «е» against «ё», special characters of patterns, and other forms of a
 * word.
 */
import { expect, test } from 'vitest'
import { excerpt, highlight } from './matches.ts'

test.each([
  ['Бюджет и бюджеты', 'БЮДЖЕТ', '[Бюджет] и [бюджет]ы'],
  ['aaa', 'aa', '[aa]a'],
  ['a.b (50%) axb', 'a.b (', '[a.b (]50%) axb'],
  // In lower case the first letter becomes two, which would shift every position after it.
  ['İstanbul plan', 'plan', 'İstanbul [plan]'],
  ['Отчёт и отчеты', 'отчет', '[Отчёт] и [отчет]ы'],
  ['Все ещё', 'всё еще', '[Все ещё]'],
  ['план', '', 'план'],
])('%j with %j marked is %j', (text, term, expected) => {
  const pieces = highlight(text, term).map((piece) =>
    piece.marked ? `[${piece.text}]` : piece.text,
  )
  expect(pieces.join('')).toBe(expected)
})

const FILLER = 'слово '.repeat(500)

test.each([
  ['утвердили бюджет', 'Утвердили бюджет'],
  ['утвердили новые бюджеты', 'новый бюджет'],
  ['в отчёте', 'отчеты'],
])('a long text is cut to whole words around %j for the query %j', (passage, term) => {
  // «новый день» at the start is a decoy: it has the root of «новый» but not of «бюджет» after it.
  const shown = excerpt(`новый день ${FILLER}${passage} ${FILLER}`, term)
  expect(shown).toMatch(new RegExp(`^…(слово )+${passage}( слово)+…$`))
  expect(shown.length).toBeLessThan(300)
})

test('a text without the query shows its beginning, and a short one all of itself', () => {
  // «%» holds no letters, so there are no roots to look for.
  expect(excerpt(FILLER, '%')).toMatch(/^слово( слово)+…$/)
  expect(excerpt('Коротко.', 'иное')).toBe('Коротко.')
})
