import type { VectorHit } from '../../vectors/vectorRows.ts'
import { addRanks, type Scores } from '../rankFusion.ts'
import type { MatchedTurn } from '../searchReads.ts'
import type { Card } from './agentReads.ts'
import type { Question } from './question.ts'

/** So small that what comes first in one leg is sent, however much the others find. */
export const K = 3
/** Of what is near in meaning, beside 1 for what has all words of the question. */
export const MEANING_WEIGHT = 0.75

/** What may answer a question. */
export interface Found {
  /** The transcribed meetings that may answer, the newest first. */
  cards: readonly Card[]
  /** The turns with words of the question, the best first. */
  turns: readonly MatchedTurn[]
  /** The turns nearest to it in meaning. */
  nearest: readonly VectorHit[]
}

/** One way of finding meetings: how much of the question each of them fits, in order of rank. */
type Leg = ReadonlyMap<string, number>
type Fit = [meetingId: string, fit: number]

/** Adds up what each leg says for a meeting: the more, the earlier it comes and the more it fits. */
export function scoreMeetings(question: Question, { cards, turns, nearest }: Found): Scores {
  const { wordsIn, fitOf, fitOfTurn } = question
  const spoken = bestFirst([
    ...turns.map(({ meetingId, speakerName, text }): Fit => {
      return [meetingId, fitOfTurn(speakerName, text, meetingId)]
    }),
    // On the day that is asked about, or with that person, no other word need have been said.
    ...cards.map(({ id, speakers }): Fit => [id, fitOf(wordsIn(speakers), id)]),
  ])
  const written = (part: 'title' | 'tags' | 'summary') =>
    bestFirst(cards.map((card): Fit => [card.id, fitOf(wordsIn(card[part]))]))
  const near = new Map(nearest.map(({ meetingId }) => [meetingId, 1]))
  // By date alone, so that a time that is named shuts out nothing that was said later.
  const onSubject = new Set(turns.map(({ meetingId }) => meetingId))
  const newest = new Map(cards.filter(({ id }) => onSubject.has(id)).map(({ id }) => [id, 1]))

  const legs: [Leg, weight: number][] = [
    [spoken, 1],
    [written('tags'), 1],
    [near, MEANING_WEIGHT],
    [written('title'), 0.5],
    [newest, 0.2],
    [written('summary'), 0.25],
  ]
  const scores: Scores = new Map()
  for (const [leg, weight] of legs) {
    addRanks(scores, [...leg.keys()], K, (id) => weight * (leg.get(id) ?? 0))
  }
  return scores
}

function bestFirst(fits: Fit[]): Leg {
  const best = new Map<string, number>()
  for (const [id, fit] of fits.sort(([, a], [, b]) => b - a)) {
    if (fit > 0 && !best.has(id)) best.set(id, fit)
  }
  return best
}
