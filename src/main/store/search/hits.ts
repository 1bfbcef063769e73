import type { SearchFragment, SearchHit } from '@kelo/shared-types'
import { compareMeetingsByRecency } from '../../../shared/meetings/meetingOrder.ts'
import type { MeetingReads } from '../tables/meetingReads.ts'
import type { Scores } from './rankFusion.ts'
import type { Scope, TaggedMeeting } from './searchReads.ts'

const MAX_FRAGMENTS_PER_MEETING = 3
const MAX_TOTAL_FRAGMENTS = 20
const TAG_LISTING_LIMIT = 50

interface Ranking {
  scope: Scope
  scores: Scores
  /** When given, no other meeting becomes a hit. */
  only?: readonly TaggedMeeting[]
  /** At most `cap` fragments of a meeting. */
  fragmentsOf(meetingId: string, cap: number): SearchFragment[]
}

/** The best meetings first, up to the one that uses up the budget of fragments. */
export function rankedHits(
  meetings: Pick<MeetingReads, 'meetingMeta'>,
  { scope, scores, only, fragmentsOf }: Ranking,
): SearchHit[] {
  const allowed = only && new Set(only.map((meeting) => meeting.id))
  const hits: SearchHit[] = []
  let budget = MAX_TOTAL_FRAGMENTS
  for (const [meetingId, score] of [...scores].sort(([, a], [, b]) => b - a)) {
    if (budget === 0) break
    if (allowed && !allowed.has(meetingId)) continue
    const meta = meetings.meetingMeta(meetingId)
    if (meta?.project !== scope.project) continue
    const fragments = fragmentsOf(meetingId, Math.min(MAX_FRAGMENTS_PER_MEETING, budget))
    budget -= fragments.length
    hits.push({ meetingId, ...meta, score, fragments })
  }
  return hits
}

/** The answer to an empty query: the newest of the meetings that the selected tags admit. */
export function tagListing(tagged: readonly TaggedMeeting[] = []): SearchHit[] {
  return tagged
    .toSorted(compareMeetingsByRecency)
    .slice(0, TAG_LISTING_LIMIT)
    .map(({ id, title, project, date }) => ({
      meetingId: id,
      title,
      project,
      date,
      score: 1,
      fragments: [],
    }))
}
