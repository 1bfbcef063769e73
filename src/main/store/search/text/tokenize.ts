import { setImmediate as nextTurn } from 'node:timers/promises'
import { stemEn } from './stemmer.en.ts'
import { isCyrillicWord, stemRu } from './stemmer.ru.ts'
import { STOPWORDS } from './stopwords.ts'

const TOKEN = /[\p{L}\p{N}]+/gu

/** The lower-cased runs of letters and digits in a text, without the single characters. */
export function tokenize(text: string): string[] {
  return (text.toLowerCase().match(TOKEN) ?? []).filter((token) => token.length >= 2)
}

/** Speech repeats its words, and a transcript is indexed again once it has its speakers. */
const knownStems = new Map<string, string>()
const MAX_KNOWN_STEMS = 10_000
const TOKENS_PER_TURN = 500

/** The stem of one word in either language. The index and the questions must share this rule. */
export function stemToken(token: string): string {
  const lower = token.toLowerCase()
  const known = knownStems.get(lower)
  if (known !== undefined) return known

  const stem = isCyrillicWord(lower) ? stemRu(lower) : stemEn(lower)
  if (knownStems.size === MAX_KNOWN_STEMS) knownStems.clear()
  knownStems.set(lower, stem)
  return stem
}

/** The stems of the tokens that are not stop words, in order and with repeats. */
export function contentStems(tokens: readonly string[]): string[] {
  return tokens.filter((token) => !STOPWORDS.has(token)).map(stemToken)
}

/**
 * Finds the stems of a long text a few at a time. The transaction that stores it needs all of them,
 * and nothing else has a turn meanwhile.
 */
export async function learnStems(text: string): Promise<void> {
  const tokens = tokenize(text)
  for (let first = 0; first < tokens.length; first += TOKENS_PER_TURN) {
    contentStems(tokens.slice(first, first + TOKENS_PER_TURN))
    await nextTurn()
  }
}

/** The value of `search_fts.text_stem` for a segment's text. */
export function stemForIndex(text: string): string {
  return contentStems(tokenize(text)).join(' ')
}

/** The value of `speakers.name_stem`: the stem of what precedes the name's first white space. */
export function stemFirstName(name: string): string {
  return stemToken(name.split(/\s/, 1)[0] ?? '')
}
