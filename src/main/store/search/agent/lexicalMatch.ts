// Titles, tags and summaries are matched here and not in SQL: LIKE knows no word boundary, and
// SQLite folds the case of ASCII letters only.

import { stemForIndex, stemToken } from '../text/tokenize.ts'

/** Bounds the scans per row, since the assistant's own follow-up queries can be long. */
const MAX_LEXICAL_MATCHERS = 16

const LEXICAL_LEFT_BOUNDARY = '(?<![\\p{L}\\p{N}])'
const LEXICAL_RIGHT_BOUNDARY = '(?![\\p{L}\\p{N}])'

export interface LexicalRow {
  id: string
  text: string
}

export interface LexicalMatcher {
  /** The term or phrase that it looks for. */
  word: string
  /** The position of the first match at or after `from`, or -1. */
  find(text: string, from?: number): number
}

/** A term matches the words whose stems begin with it; a phrase matches whole words. */
export function buildLexicalMatchers(
  terms: readonly string[],
  phrases: readonly string[] = [],
): LexicalMatcher[] {
  const bounded = phrases
    .slice(0, MAX_LEXICAL_MATCHERS)
    .map((phrase) => phrase.toLowerCase().trim())
    .filter(Boolean)
    .map((phrase) => matcherOf(phrase, inEitherSpelling(phrase) + LEXICAL_RIGHT_BOUNDARY))
  return [...terms.slice(0, MAX_LEXICAL_MATCHERS).filter(Boolean).map(termMatcher), ...bounded]
}

/** «ИИ» has the stem «и», with which a tenth of all words begin, and "break" begins "breakfast". */
export const isWholeStem = (term: string) => term.length <= 2 || /^[a-z]/.test(term)

const fits = (stem: string, term: string) =>
  isWholeStem(term) ? stem === term : stem.startsWith(term)

/** Longer ones leave the stem whole. */
const SHORT_ENDINGS = ['', ...'аеийуюя']

/** Names with cases whose stems do not even begin alike. */
const UNEVEN_NAMES = [
  'анна анны анне анну анной',
  'вася васи васе васю васей',
  'жанна жанны жанне жанну жанной',
  'киев киева киеву киевом киеве',
  'лев льва льву львом льве',
  'павел павла павлу павлом павле',
  'яков якова якову яковом якове',
].map((cases) => cases.split(' '))

/**
 * The cases of a term's word that its stem does not find, with «е» for «ё»: «Сергей» and «Сергею» if
 * «Сергеем» is asked about. A shorter stem would not do, as that of «Ростов» is «рост».
 */
export function otherCases(term: string): string[] {
  const regular = isWholeStem(term) ? [] : SHORT_ENDINGS.map((ending) => term + ending)
  const uneven = UNEVEN_NAMES.filter((cases) => cases.map(stemToken).includes(term)).flat()
  return [...regular, ...uneven].filter((word) => !fits(stemToken(word), term))
}

/** Stems only the words that may fit, each once. An English stem can end in a letter of its own. */
function termMatcher(term: string): LexicalMatcher {
  const verdicts = new Map<string, boolean>()
  const cases = otherCases(term)
  const isCase = (word: string) => cases.includes(word.toLowerCase().replaceAll('ё', 'е'))
  function isMeant(word: string): boolean {
    const verdict = verdicts.get(word) ?? (fits(stemForIndex(word), term) || isCase(word))
    verdicts.set(word, verdict)
    return verdict
  }
  const start = /^[a-z]{2,}$/.test(term) ? term.slice(0, -1) : term
  const starts = [start, ...cases].map(inEitherSpelling).join('|')
  return matcherOf(term, `(?:${starts})[\\p{L}\\p{N}]*`, isMeant)
}

function matcherOf(word: string, body: string, accepts = (_match: string) => true): LexicalMatcher {
  const pattern = new RegExp(LEXICAL_LEFT_BOUNDARY + body, 'giu')
  function find(text: string, from = 0): number {
    pattern.lastIndex = from
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
      if (accepts(match[0])) return match.index
    }
    return -1
  }
  return { word, find }
}

const isPlace = (position: number) => position >= 0

export function wordsIn(text: string, matchers: readonly LexicalMatcher[]): string[] {
  return matchers.filter(({ find }) => isPlace(find(text))).map(({ word }) => word)
}

/** The ids of the matching rows: most matchers first, then the earliest match, then their order. */
export function rankByLexicalMatch(
  rows: readonly LexicalRow[],
  matchers: readonly LexicalMatcher[],
  limit: number,
): string[] {
  return rows
    .map(({ id, text }) => ({ id, places: matchers.map(({ find }) => find(text)).filter(isPlace) }))
    .filter(({ places }) => places.length > 0)
    .sort(
      (a, b) => b.places.length - a.places.length || Math.min(...a.places) - Math.min(...b.places),
    )
    .slice(0, limit)
    .map(({ id }) => id)
}

/** Matches the text itself, written with «е» or «ё». */
function inEitherSpelling(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[её]/g, '[её]')
}
