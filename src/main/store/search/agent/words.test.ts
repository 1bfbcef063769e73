/*
 * Checks through isIn which words of a text match a stem or a phrase; the index expressions are
 * not looked at.
 */
import { expect, test } from 'vitest'
import { phraseOf, termOf } from './words.ts'

const lexicon = { spellingsOf: (text: string) => [text], countTurns: () => 0 }

// «Меняем» has the stem «меня», but the pronoun «меня» must not match it.
test.each([
  ['Наймом займёмся', 'найм', true],
  ['план/найм', 'найм', true],
  ['Перенайм оборудования', 'найм', false],
  ['Позвони Сергею', 'серге', true],
  ['Рост продаж', 'ростов', false],
  ['Сервер меняем', 'меня', true],
  ['У меня всё', 'меня', false],
])('finds in "%s" the stem "%s": %s', (text, stem, isIn) => {
  expect(termOf(stem, lexicon).isIn(text)).toBe(isIn)
})

// Signs such as "(" and "." stand for themselves in a phrase.
test.each([
  ['Синк по api', 'API', true],
  ['Синк по apis', 'API', false],
  ['Апрельский синк (команда', 'Синк (команда', true],
  ['a-b', 'a.b', false],
])('finds in "%s" the phrase "%s": %s', (text, phrase, isIn) => {
  expect(phraseOf(phrase, lexicon).isIn(text)).toBe(isIn)
})
