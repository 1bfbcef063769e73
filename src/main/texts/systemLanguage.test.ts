/*
 * Checks that the first language alone decides, in any letter case: `kk-KZ` before `ru-RU` gives
 * English, and so does an empty list.
 */
import { expect, test } from 'vitest'
import { displayNameForLanguages, initialUiLocaleForLanguages } from './systemLanguage.ts'

test.each([
  [['ru'], 'ru', 'Кело'],
  [['RU-by', 'en-US'], 'ru', 'Кело'],
  [['kk-KZ', 'ru-RU'], 'en', 'Kelo'],
  [['rue'], 'en', 'Kelo'],
  [[''], 'en', 'Kelo'],
  [[], 'en', 'Kelo'],
])('a system that prefers %j starts in %s as %s', (languages, locale, name) => {
  expect(initialUiLocaleForLanguages(languages)).toBe(locale)
  expect(displayNameForLanguages(languages)).toBe(name)
})
