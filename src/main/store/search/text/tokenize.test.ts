/*
 * Fixes the exact stems of sample words in both languages, then what a whole text and a speaker's
 * name are reduced to. A failure here after a rule has changed means that new stems no longer
 * equal those already stored in the index.
 */
import { expect, test } from 'vitest'
import { stemFirstName, stemForIndex, stemToken } from './tokenize.ts'

/** Reads "word:stem" pairs and expects each word to give its stem. */
function expectStems(pairs: string) {
  const actual = pairs.split(' ').map((pair) => {
    const [word = ''] = pair.split(':')
    return `${word}:${stemToken(word)}`
  })
  expect(actual.join(' ')).toBe(pairs)
}

// «Таила» gives «та» because «ила» starts right after the first vowel, while «дни» keeps its «и»,
// which is that vowel itself.
test.each([
  ['nouns', 'бюджету:бюджет Бюджетом:бюджет решением:решен решениях:решен апрель:апрел ёлки:елк'],
  ['adjectives', 'новый:нов новые:новы длинный:длин красивейший:красивейш'],
  ['participles', 'знающая:зна учащимися:уча делаем:дела сделавшись:сделавш сделав:сделав'],
  ['verbs', 'работали:работал работает:работает работать:работ настаивает:настаивает таила:та'],
  [
    'endings outside their region',
    'возможность:возможн радость:радост дни:дни mvpбюджета:mvpбюджет',
  ],
])('stems Russian %s', (_kind, pairs) => expectStems(pairs))

// In "feed" nothing measurable precedes "eed", so it stays; "agreed" becomes "agree" and then
// loses its final "e".
test.each([
  ['plurals', 'classes:class companies:compani Kubernetes:kubernet caress:caress'],
  [
    'participles',
    'agreed:agre feed:feed sing:sing hopping:hop falling:fall filing:file sized:size',
  ],
  ['a final y', 'deploy:deploi sky:sky'],
  ['suffixes', 'organization:organ national:nation hopeful:hope adoption:adopt opinion:opinion'],
  ['the longest suffix only', 'rational:ration agreement:agreement caribou:caribou'],
  ['final letters', 'decide:decid rate:rate controlling:control roll:roll'],
])('stems English %s', (_kind, pairs) => expectStems(pairs))

// English rules need three letters from a to z, and Russian ones at least two characters.
test('only lower-cases what is neither a Russian nor an English word', () => {
  expectStems("2026:2026 K8S:k8s is:is ---:--- it's:it's ё:ё :")
})

test.each([
  ['Бюджету, план. Бюджет апреля!', 'бюджет план бюджет апрел'],
  ['the budgets for CI/CD в 2026', 'budget ci cd 2026'],
  ['что-то про из-за б ещё', ''],
  ['еще', 'ещ'],
])('indexes "%s" as "%s"', (text, stems) => {
  expect(stemForIndex(text)).toBe(stems)
})

// «Анна» loses «а» and then one «н». A leading space leaves an empty first word.
test('stems a name by its first word', () => {
  expect(['Анна Петрова', ' Анна', ''].map(stemFirstName)).toEqual(['ан', '', ''])
})
