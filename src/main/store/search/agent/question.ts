import type { SearchFragment } from '@kelo/shared-types'
import type { Card } from './agentReads.ts'
import type { QueryPlan } from './queryPlan.ts'
import { type Lexicon, phraseOf, termOf, type Word } from './words.ts'

/** Bounds the work, since the assistant's own follow-up queries can be long. */
const MAX_WORDS = 16
/** Beside at most 1 for each word, so that a day that is named comes before a word that was said on others. */
const TIME_WEIGHT = 2

export type Question = ReturnType<typeof createQuestion>

interface Project {
  name: string
  /** Those of its meetings that may answer, the newest first. */
  cards: readonly Card[]
}

/** Tells how much of a question a text fits: how many of its words, and the time that it names. */
export function createQuestion(plan: QueryPlan, { name, cards }: Project, lexicon: Lexicon) {
  const wordsOf = (terms: readonly string[] = []) =>
    terms.slice(0, MAX_WORDS).map((term) => termOf(term, lexicon))
  const phrases = plan.phrases.slice(0, MAX_WORDS).map((phrase) => phraseOf(phrase, lexicon))
  const speakers = cards.map((card) => card.speakers).join('\n')
  /** A word counts the less, the more turns have it. People are also spoken to in many a meeting. */
  function weightOf({ expression, isIn }: Word): number {
    const rarity = 1 / Math.sqrt(1 + Math.log(1 + lexicon.countTurns(expression)))
    return isIn(speakers) ? rarity / 2 : rarity
  }
  const words = [...wordsOf(plan.terms), ...phrases].map((word) => {
    return { ...word, weight: weightOf(word) }
  })
  const weigh = (some: typeof words) => some.reduce((sum, { weight }) => sum + weight, 0)
  const wordsIn = (text: string) => words.filter(({ isIn }) => isIn(text))
  const timeWords = wordsOf(plan.time?.terms)

  // «Что нового по Альфе?» asks for all meetings of that project, few of which say its name. Recordings
  // that nobody has named tell no news of it, unless there are no others.
  const isAnyNamed = cards.some(({ title }) => title !== '')
  const headingOf = ({ title, tags }: Card) =>
    [title || !isAnyNamed ? name : '', title, tags].join('\n')
  const wordsOfHeading = new Map(cards.map((card) => [card.id, wordsIn(headingOf(card))]))

  function meetingsThen(): readonly Card[] {
    const range = plan.time?.range
    if (!range) return []
    if (range !== 'latest meeting') {
      return cards.filter(({ date }) => range.from <= date && date <= range.to)
    }
    // «Последний созвон с Анной» is the newest of those that fit most of that.
    const countIn = (card: Card) => wordsIn(`${headingOf(card)}\n${card.speakers}`).length
    // Nobody has said a word in an empty recording.
    const held = cards.filter((card) => card.speakers !== '')
    return held.sort((a, b) => countIn(b) - countIn(a)).slice(0, 1)
  }
  const idsThen = new Set(meetingsThen().map(({ id }) => id))

  function timeFit(text: string, meetingId: string): number {
    if (idsThen.has(meetingId)) return 1
    // «Смета за ноябрь» is spoken of later, too. But «ноябрь» alone is said of many a thing.
    const named = timeWords.filter(({ isIn }) => isIn(text)).length / Math.max(1, timeWords.length)
    return wordsIn(text).length > 0 ? named : named / 2
  }

  /** What was said in a meeting also has the words of its project, title and tags. */
  function weightIn(text: string, meetingId: string): number {
    const ofHeading = wordsOfHeading.get(meetingId) ?? []
    return weigh(words.filter((word) => ofHeading.includes(word) || word.isIn(text)))
  }

  const timeWeight = plan.time ? TIME_WEIGHT : 0
  return {
    words: [...words, ...timeWords],
    /** How much of the question a text fits, from 0 to 1. With its meeting, the heading and day count, too. */
    fitOf: (text: string, meetingId = '') =>
      (weightIn(text, meetingId) + timeWeight * timeFit(text, meetingId)) /
      (weigh(words) + timeWeight || 1),
    /** The same without the time that it names. */
    wordFitOf: (text: string, meetingId: string) => weightIn(text, meetingId) / (weigh(words) || 1),
  }
}

/** What a turn says, and who says it. */
export const spokenIn = ({ speakerName, text }: SearchFragment) => `${speakerName}\n${text}`
