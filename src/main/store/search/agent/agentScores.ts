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

/** How many meetings are always sent of the best transcripts, and of the best titles. */
const RESERVED_PLACES = 3
/** Likewise of those that fit the hints: enough for a busy day. */
const HINTED_PLACES = 6

interface Scored {
  scores: Scores
  /** The best that fit the hints, or by title. */
  fitting: ReadonlySet<string>
  /** All that have their place whatever their score. */
  reserved: ReadonlySet<string>
}

/**
 * Recency and hints lift the meetings that a leg has found. The best of those that fit the hints
 * have their place even so: «что решили вчера» is about yesterday, whatever was decided elsewhere.
 * Without any, the best titles have it: «что решили на планёрке» is about the meetings of that name.
 * So have the best transcripts: «что решили на планёрке об отпуске» may be about an old one.
 * When no leg found any meeting, the hints supply all the candidates.
 */
export function scoreMeetings(signals: Signals): Scored {
  const { legs, hinted, hasHints, newestFirst, isTranscribed, nowMs } = signals
  const best = (ids: readonly string[]) => [...new Set(ids)].slice(0, RESERVED_PLACES)
  const found = fuseLegs([
    { ids: legs.fts, weight: FTS_WEIGHT },
    { ids: legs.title, weight: ENTITY_WEIGHT },
    { ids: legs.tag, weight: TAG_WEIGHT },
    { ids: legs.summary, weight: SUMMARY_WEIGHT },
    { ids: legs.vector, weight: VEC_WEIGHT },
  ])
  const candidates = hinted.filter((id) => found.has(id) || isTranscribed(id))
  const scores: Scores = new Map([...candidates.map((id) => [id, 0] as const), ...found])

  function lift(id: string, amount: () => number): void {
    const score = scores.get(id)
    if (score !== undefined) scores.set(id, score + amount())
  }

  for (const [rank, { id, date }] of newestFirst.entries()) {
    lift(id, () => (RECENCY_WEIGHT * recencyDecay(date, nowMs)) / (K + rank))
  }
  for (const id of hinted) lift(id, () => BOOST)

  const scoreOf = (id: string) => scores.get(id) ?? 0
  const byScore = candidates.toSorted((a, b) => scoreOf(b) - scoreOf(a))
  const fitting = new Set(hasHints ? byScore.slice(0, HINTED_PLACES) : best(legs.title))
  const reserved = new Set([...fitting, ...best(legs.fts)])
  if (found.size === 0) return { scores, fitting, reserved }
  const sent = [...scores].filter(([id]) => found.has(id) || reserved.has(id))
  return { scores: new Map(sent), fitting, reserved }
}
