import type { SearchFragment, SearchHit } from '@kelo/shared-types'
import type { Connection } from '../database/sqlite.ts'
import type { MeetingReads } from '../tables/meetingReads.ts'
import type { Scores } from './rankFusion.ts'
import { IN_SCOPE, NEWEST_FIRST, type Scope } from './searchReads.ts'

const MAX_FRAGMENTS_PER_MEETING = 3
const MAX_TOTAL_FRAGMENTS = 20
const TAG_LISTING_LIMIT = 50

interface Ranking {
  scope: Scope
  scores: Scores
  /** At most `cap` fragments of a meeting. */
  fragmentsOf(meetingId: string, cap: number): SearchFragment[]
}

/** The best meetings first, up to the one that uses up the budget of fragments. */
export function rankedHits(
  meetings: Pick<MeetingReads, 'meetingMeta'>,
  { scope, scores, fragmentsOf }: Ranking,
): SearchHit[] {
  const hits: SearchHit[] = []
  let budget = MAX_TOTAL_FRAGMENTS
  for (const [meetingId, score] of [...scores].sort(([, a], [, b]) => b - a)) {
    if (budget === 0) break
    const meta = meetings.meetingMeta(meetingId)
    if (meta?.project !== scope.project) continue
    const fragments = fragmentsOf(meetingId, Math.min(MAX_FRAGMENTS_PER_MEETING, budget))
    budget -= fragments.length
    hits.push({ meetingId, ...meta, score, fragments })
  }
  return hits
}

/** Answers an empty query: the newest of the meetings that the selected tags admit. */
export function createTagListing(db: Connection, condition = 'true') {
  const newest = db.prepare<[Scope], Omit<SearchHit, 'score' | 'fragments'>>(
    `SELECT m.id AS meetingId, m.title, m.project, m.date FROM meetings m
     WHERE @tags IS NOT NULL AND ${IN_SCOPE} AND ${condition}
     ORDER BY ${NEWEST_FIRST}, m.id DESC LIMIT ${TAG_LISTING_LIMIT}`,
  )
  return (scope: Scope): SearchHit[] =>
    newest.all(scope).map((meeting) => ({ ...meeting, score: 1, fragments: [] }))
}
