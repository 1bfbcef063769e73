import { NO_TIMECODE, type SearchFragment } from '@kelo/shared-types'
import { addRanks, type Scores } from '../rankFusion.ts'
import type { Turn } from './agentReads.ts'
import { type Found, K, MEANING_WEIGHT } from './agentScores.ts'
import { excerptOf } from './excerpt.ts'
import type { Question } from './question.ts'

/** A turn without any word of the question is sent only if it fits this much of what the best one does. */
const SHARE_OF_BEST = 0.5
/** «А где смета?» has the words of its answer, and tells less. */
const QUESTION_WEIGHT = 0.9
const isQuestion = ({ text }: Turn) => text.endsWith('?')

/** Picks what is sent of a meeting: the turns that fit most of the question, or are near in meaning. */
export function passagePicker({ words, wordsIn, fitOfTurn }: Question, { turns, nearest }: Found) {
  // The full-text index knows which words are rare, and so which of two turns tells more.
  const places = new Map(turns.map(({ text }, place) => [text, place]))
  const placeOf = ({ text }: Turn) => places.get(text) ?? turns.length

  /** The best first. */
  function rate(meetingId: string, told: readonly Turn[]) {
    const rated = told.map((turn, at) => {
      // «В пятницу» answers «Когда демо?» without a word of it.
      const before = told[at - 1]
      const exchange = before && isQuestion(before) ? [before, turn] : [turn]
      const text = exchange.map((part) => part.text).join('\n')
      const answering = QUESTION_WEIGHT * fitOfTurn(turn.speakerName, text, meetingId)
      // A source has to tell by itself, without the question before it.
      const fit = fitOfTurn(turn.speakerName, turn.text, meetingId)
      return {
        ...turn,
        fit,
        rating: isQuestion(turn) ? answering : Math.max(answering, fit),
        isOnSubject: wordsIn(text).length > 0,
        place: Math.min(...exchange.map(placeOf)),
      }
    })
    return rated.sort(
      (a, b) =>
        b.rating - a.rating ||
        a.place - b.place ||
        // A greeting is short.
        b.text.length - a.text.length,
    )
  }

  return (meetingId: string, told: readonly Turn[], cap: number): SearchFragment[] => {
    const rated = rate(meetingId, told)
    const enough = SHARE_OF_BEST * (rated[0]?.rating ?? 0)
    const fitting = rated.filter(
      ({ rating, isOnSubject }) => rating > 0 && (rating >= enough || isOnSubject),
    )
    const near = nearest
      .filter((hit) => hit.meetingId === meetingId)
      .flatMap((hit) => rated.find(({ segmentId }) => segmentId === hit.segmentId) ?? [])

    const scores: Scores<(typeof rated)[number]> = new Map()
    addRanks(scores, fitting, K, ({ rating }) => rating)
    addRanks(scores, near, K, () => MEANING_WEIGHT)
    const best = [...scores].sort(([, a], [, b]) => b - a).map(([one]) => one)
    // Of a meeting that was found by its summary, no turn may fit.
    return distinctTurns(best.length > 0 ? best : rated)
      .slice(0, cap)
      .map(({ tc, speakerName, text, fit }) => {
        return { tc, speakerName, text: excerptOf(text, words), fit }
      })
  }
}

/** One for each timecode. A document's chunks have none, and differ by their text. */
function distinctTurns(turns: readonly Turn[]): Turn[] {
  const keyOf = ({ tc, text }: Turn) => (tc === NO_TIMECODE ? text : tc)
  const keys = turns.map(keyOf)
  return turns.filter((turn, place) => keys.indexOf(keyOf(turn)) === place)
}
