// Porter's suffix-stripping algorithm of 1980. Its stems are stored in the index, so a change
// to any rule needs a migration that rebuilds the full-text rows.

/** Suffixes with their replacements; the first that ends a word is also the longest. */
type SuffixTable = readonly (readonly [suffix: string, replacement: string])[]

const PLURALS: SuffixTable = Object.entries({ sses: 'ss', ies: 'i', ss: 'ss', s: '' })

const DOUBLE_SUFFIXES: SuffixTable = Object.entries({
  ational: 'ate',
  tional: 'tion',
  enci: 'ence',
  anci: 'ance',
  izer: 'ize',
  abli: 'able',
  alli: 'al',
  entli: 'ent',
  eli: 'e',
  ousli: 'ous',
  ization: 'ize',
  ation: 'ate',
  ator: 'ate',
  alism: 'al',
  iveness: 'ive',
  fulness: 'ful',
  ousness: 'ous',
  aliti: 'al',
  iviti: 'ive',
  biliti: 'ble',
})

const DERIVED_SUFFIXES: SuffixTable = Object.entries({
  icate: 'ic',
  ative: '',
  alize: 'al',
  iciti: 'ic',
  ical: 'ic',
  ful: '',
  ness: '',
})

const LAST_SUFFIXES = 'al ance ence er ic able ible ant ement ment ent ion ism ate iti ous ive ize'
  .split(' ')
  .map((suffix) => [suffix, ''] as const)

const STEPS: readonly ((word: string) => string)[] = [
  (word) => replaceSuffix(word, PLURALS, () => true),
  stripParticiple,
  (word) => (word.endsWith('y') && hasVowel(word.slice(0, -1)) ? `${word.slice(0, -1)}i` : word),
  (word) => replaceSuffix(word, DOUBLE_SUFFIXES, (rest) => measure(rest) > 0),
  (word) => replaceSuffix(word, DERIVED_SUFFIXES, (rest) => measure(rest) > 0),
  (word) => replaceSuffix(word, LAST_SUFFIXES, allowsLastSuffix),
  stripFinalE,
  (word) => (word.endsWith('ll') && measure(word) > 1 ? word.slice(0, -1) : word),
]

/** The stem of an English word; anything else comes back lower-cased. */
export function stemEn(word: string): string {
  const lower = word.toLowerCase()
  return /^[a-z]{3,}$/.test(lower) ? STEPS.reduce((stem, step) => step(stem), lower) : lower
}

function replaceSuffix(
  word: string,
  table: SuffixTable,
  allows: (rest: string, suffix: string) => boolean,
): string {
  const rule = table.find(([suffix]) => word.endsWith(suffix))
  if (!rule) return word
  const [suffix, replacement] = rule
  const rest = word.slice(0, -suffix.length)
  return allows(rest, suffix) ? rest + replacement : word
}

function allowsLastSuffix(rest: string, suffix: string): boolean {
  return measure(rest) > 1 && (suffix !== 'ion' || /[st]$/.test(rest))
}

function stripParticiple(word: string): string {
  if (word.endsWith('eed')) return measure(word.slice(0, -3)) > 0 ? word.slice(0, -1) : word
  const rest = word.replace(/(ed|ing)$/, '')
  if (rest === word || !hasVowel(rest)) return word
  if (/(at|bl|iz)$/.test(rest)) return `${rest}e`
  if (/([^lsz])\1$/.test(rest) && shape(rest).endsWith('c')) return rest.slice(0, -1)
  return measure(rest) === 1 && endsInShortSyllable(rest) ? `${rest}e` : rest
}

function stripFinalE(word: string): string {
  if (!word.endsWith('e')) return word
  const rest = word.slice(0, -1)
  const syllables = measure(rest)
  return syllables > 1 || (syllables === 1 && !endsInShortSyllable(rest)) ? rest : word
}

/** A "c" for each consonant and a "v" for each vowel; y is a vowel only after a consonant. */
function shape(word: string): string {
  let kinds = ''
  let previous = ''
  for (const letter of word) {
    previous = 'aeiou'.includes(letter) || (letter === 'y' && previous === 'c') ? 'v' : 'c'
    kinds += previous
  }
  return kinds
}

function measure(word: string): number {
  return shape(word).split('vc').length - 1
}

function hasVowel(word: string): boolean {
  return shape(word).includes('v')
}

function endsInShortSyllable(word: string): boolean {
  return shape(word).endsWith('cvc') && !/[wxy]$/.test(word)
}
