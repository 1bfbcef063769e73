import type { Card } from './agentReads.ts'
import type { QueryPlan } from './queryPlan.ts'
import { type Lexicon, phraseOf, termOf, type Word } from './words.ts'

/** Bounds the work, since the assistant's own follow-up queries can be long. */
const MAX_WORDS = 16
/** Beside at most 1 for each word, so that a day that is named comes before a word that was said on others. */
const TIME_WEIGHT = 2
/** Of what somebody who is named says on the subject. */
const OWN_WEIGHT = 1.2

export type Question = ReturnType<typeof createQuestion>

interface Project {
  name: string
  /** Those of its meetings that may answer, the newest first. */
  cards: readonly Card[]
}

/** Tells how much of a question a text fits: how many of its words, and the time that it names. */
export function createQuestion(plan: QueryPlan, { name, cards }: Project, lexicon: Lexicon) {
  const termsOf = (terms: readonly string[] = []) =>
    terms.slice(0, MAX_WORDS).map((term) => termOf(term, lexicon))
  const phrases = plan.phrases.slice(0, MAX_WORDS).map((phrase) => phraseOf(phrase, lexicon))
  const speakers = cards.map((card) => card.speakers).join('\n')
  /** A word counts the less, the more turns have it. People are also spoken to in many a meeting. */
  function weightOf({ expression, isIn }: Word): number {
    const rarity = 1 / Math.sqrt(1 + Math.log(1 + lexicon.countTurns(expression)))
    return isIn(speakers) ? rarity / 2 : rarity
  }
  const weights = new Map(
    [...termsOf(plan.terms), ...phrases].map((word) => [word, weightOf(word)]),
  )
  /** Looked for as the others are, but without a weight of their own: they count as the time. */
  const namesOfTime = termsOf(plan.time?.terms)
  const words = [...weights.keys(), ...namesOfTime]

  const wordsIn = (text: string) => words.filter(({ isIn }) => isIn(text))
  const weigh = (some: Iterable<Word>) =>
    [...new Set(some)].reduce((sum, word) => sum + (weights.get(word) ?? 0), 0)

  // «Что нового по Альфе?» asks for all meetings of that project, few of which say its name. Recordings
  // that nobody has named tell no news of it, unless there are no others.
  const isAnyNamed = cards.some(({ title }) => title !== '')
  const headingOf = ({ title, tags }: Card) =>
    wordsIn([title || !isAnyNamed ? name : '', title, tags].join('\n'))

  function meetingsThen(): readonly Card[] {
    const range = plan.time?.range
    if (!range) return []
    if (range !== 'latest meeting') {
      return cards.filter(({ date }) => range.from <= date && date <= range.to)
    }
    // «Последний созвон с Анной» is the newest of those that fit most of that.
    const countIn = (card: Card) => new Set([...headingOf(card), ...wordsIn(card.speakers)]).size
    // Nobody has said a word in an empty recording.
    const held = cards.filter((card) => card.speakers !== '')
    return held.sort((a, b) => countIn(b) - countIn(a)).slice(0, 1)
  }
  const then = new Set(meetingsThen().map(({ id }) => id))
  const headings = new Map(cards.map((card) => [card.id, headingOf(card)]))

  function timeFit(found: readonly Word[], meetingId: string): number {
    if (then.has(meetingId)) return 1
    // «Смета за ноябрь» is spoken of later, too. But «ноябрь» alone is said of many a thing.
    const named = namesOfTime.filter((word) => found.includes(word)).length
    const share = named / Math.max(1, namesOfTime.length)
    return found.length > named ? share : share / 2
  }

  const timeWeight = plan.time ? TIME_WEIGHT : 0
  const total = weigh(words) + timeWeight || 1
  /** The share that was found, from 0 to 1. What was said in a meeting also has the words of its heading. */
  function fitOf(found: readonly Word[], meetingId = ''): number {
    const weight = weigh([...found, ...(headings.get(meetingId) ?? [])])
    return (weight + timeWeight * timeFit(found, meetingId)) / total
  }

  // «Подведи итоги ноября» asks for the meetings of then, and «ноябрь» alone is said of many a thing. But
  // what is said of «29 мая» later tells of that day.
  const range = plan.time?.range
  const isOfPeriod = typeof range === 'object' && range.from < range.to
  const isAnswered = weights.size === 0 && isOfPeriod && then.size > 0
  return {
    words,
    /** Those that are looked for in all that was said. */
    sought: isAnswered ? [] : words,
    wordsIn,
    fitOf,
    /** The same for a turn. «Что Анна сказала про бюджет?» asks for her words, more than «Анна, что с бюджетом?» */
    fitOfTurn(speakerName: string, text: string, meetingId: string): number {
      const speaker = wordsIn(speakerName)
      const fit = fitOf([...speaker, ...wordsIn(text)], meetingId)
      return speaker.length > 0 && fit > fitOf(speaker) ? OWN_WEIGHT * fit : fit
    },
  }
}
