import { fuseLegs, K, type Scores } from '../rankFusion.ts'
import { recencyDecay } from './recency.ts'

// Recency, summary and vector together stay below 1, so a meeting with only these soft signals
// never outranks the best match in a transcript or a tag.
const FTS_WEIGHT = 1
const TAG_WEIGHT = 1
const ENTITY_WEIGHT = 0.6
const RECENCY_WEIGHT = 0.4
const SUMMARY_WEIGHT = 0.25
const VEC_WEIGHT = 0.25

/** Fitting the question's hints is worth as much as the best title. */
const BOOST = ENTITY_WEIGHT / K

interface Signals {
  /** Meeting ids, best first. */
  legs: Record<'fts' | 'title' | 'tag' | 'summary' | 'vector', readonly string[]>
  /** The meetings that fit every tag, participant and date hint of the question. */
  hinted: readonly string[]
  hasHints: boolean
  newestFirst: readonly { id: string; date: string }[]
  isTranscribed(meetingId: string): boolean
  nowMs: number
}

/** How many of the meetings that fit the hints are always sent. The others keep over half the room. */
const RESERVED_PLACES = 3

/**
 * Recency and hints lift the meetings that a leg has found. The best of those that fit the hints
 * have their place even so: «что решили вчера» is about yesterday, whatever was decided elsewhere.
 * Without any, the best titles have it: «что решили на планёрке» is about the meetings of that name.
 * When no leg found any meeting, the hints supply all the candidates.
 */
export function scoreMeetings(signals: Signals): {
  scores: Scores
  reserved: ReadonlySet<string>
} {
  const { legs, hinted, hasHints, newestFirst, isTranscribed, nowMs } = signals
  const found = fuseLegs([
    { ids: legs.fts, weight: FTS_WEIGHT },
    { ids: legs.title, weight: ENTITY_WEIGHT },
    { ids: legs.tag, weight: TAG_WEIGHT },
    { ids: legs.summary, weight: SUMMARY_WEIGHT },
    { ids: legs.vector, weight: VEC_WEIGHT },
  ])
  const fitting = hinted.filter((id) => found.has(id) || isTranscribed(id))
  const scores: Scores = new Map([...fitting.map((id) => [id, 0] as const), ...found])

  function lift(id: string, amount: () => number): void {
    const score = scores.get(id)
    if (score !== undefined) scores.set(id, score + amount())
  }

  for (const [rank, { id, date }] of newestFirst.entries()) {
    lift(id, () => (RECENCY_WEIGHT * recencyDecay(date, nowMs)) / (K + rank))
  }
  for (const id of hinted) lift(id, () => BOOST)

  const scoreOf = (id: string) => scores.get(id) ?? 0
  const byScore = fitting.toSorted((a, b) => scoreOf(b) - scoreOf(a))
  const reserved = new Set((hasHints ? byScore : legs.title).slice(0, RESERVED_PLACES))
  if (found.size === 0) return { scores, reserved }
  const sent = [...scores].filter(([id]) => found.has(id) || reserved.has(id))
  return { scores: new Map(sent), reserved }
}
