import { ftsString } from '../request.ts'
import { STOPWORDS } from '../text/stopwords.ts'
import { stemToken } from '../text/tokenize.ts'
import { UNEVEN_NAMES } from '../text/unevenNames.ts'

/** A word or phrase of a question, and how it is found. */
export interface Word {
  /** For the full-text index. */
  expression: string
  isIn(text: string): boolean
}

/** Knows the words of the library. */
export interface Lexicon {
  /** The spellings of a text that occur, as «отчет» may be «отчёт» there. */
  spellingsOf(text: string): string[]
  /** In how many turns a word occurs. */
  countTurns(expression: string): number
}

/** Matches whole words, as they were written. */
export function phraseOf(phrase: string, lexicon: Lexicon): Word {
  return {
    expression: verbatim([phrase], lexicon).join(' OR '),
    isIn: matcher(`${inEitherSpelling(phrase)}(?![\\p{L}\\p{N}])`),
  }
}

/** Matches the words whose stems begin with this one, and the other cases of a name. */
export function termOf(stem: string, lexicon: Lexicon): Word {
  const cases = otherCases(stem)
  const prefix = `text_stem : ${ftsString(stem)}${isWholeStem(stem) ? '' : '*'}`
  // An English stem can end in a letter of its own, as that of "happy" does.
  const start = /^[a-z]{2,}$/.test(stem) ? stem.slice(0, -1) : stem
  const starts = [start, ...cases].map(inEitherSpelling).join('|')
  function isMeant(match: string): boolean {
    const word = match.toLowerCase()
    const isForm = isFormOf(stemToken(word), stem) && !STOPWORDS.has(word)
    return isForm || cases.includes(word.replaceAll('ё', 'е'))
  }
  return {
    expression: [prefix, ...verbatim(cases, lexicon)].join(' OR '),
    isIn: matcher(`(?:${starts})[\\p{L}\\p{N}]*`, isMeant),
  }
}

/** «ИИ» has the stem «и», with which a tenth of all words begin, and "break" begins "breakfast". */
const isWholeStem = (stem: string) => stem.length <= 2 || /^[a-z]/.test(stem)

const isFormOf = (stem: string, sought: string) =>
  isWholeStem(sought) ? stem === sought : stem.startsWith(sought)

/** Longer ones leave the stem whole. */
const SHORT_ENDINGS = ['', ...'аеийуюя']

/**
 * The cases of a name that its stem does not find: «Сергей» and «Сергею» if «Сергеем» is asked about.
 * A shorter stem would not do, as that of «Ростов» is «рост».
 */
function otherCases(stem: string): string[] {
  const regular = isWholeStem(stem) ? [] : SHORT_ENDINGS.map((ending) => stem + ending)
  const uneven = UNEVEN_NAMES.filter((cases) => cases.map(stemToken).includes(stem)).flat()
  // «Меняем» has the stem «меня».
  return [...regular, ...uneven].filter(
    (word) => !isFormOf(stemToken(word), stem) && !STOPWORDS.has(word),
  )
}

const verbatim = (phrases: string[], { spellingsOf }: Lexicon) =>
  phrases.flatMap(spellingsOf).map((phrase) => `text : ${ftsString(phrase)}`)

/** Not in SQL: LIKE knows no word boundary, and ignores the case of ASCII letters only. */
function matcher(pattern: string, accepts = (_match: string) => true): Word['isIn'] {
  const word = new RegExp(`(?<![\\p{L}\\p{N}])${pattern}`, 'giu')
  return (text) => (text.match(word) ?? []).some(accepts)
}

/** Matches the text itself, written with «е» or «ё». */
function inEitherSpelling(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[её]/g, '[её]')
}
