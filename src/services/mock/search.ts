/*
 * Filters meetings by project and tags, scores each against the query and returns the hits in
 * order. `match` supplies the score and the quoted fragments, and a search by tags alone skips it.
 */
import type { Meeting, SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import { compareMeetingsByRecency } from '../../shared/meetings/meetingOrder.ts'
import { projectOf } from '../../shared/meetings/projects.ts'
import { matchesAnyTag } from '../../shared/meetings/tags.ts'

const FRAGMENTS_PER_HIT = 3

type Match = Pick<SearchHit, 'score' | 'fragments'>

function match({ title, tags, speakers, segments }: Meeting, query: string): Match {
  // Expects `query` in lower case already, which `mockSearch` takes care of.
  const contains = (text: string) => text.toLowerCase().includes(query)
  const fragments = segments
    .filter((segment) => contains(segment.text))
    .slice(0, FRAGMENTS_PER_HIT)
    .map(({ tc, speakerId, text }) => ({
      tc,
      speakerName: speakers.find((speaker) => speaker.id === speakerId)?.name ?? speakerId,
      text,
    }))
  // Fragments are capped at three, so the score runs from 0 to 5. Two matching segments and a
  // matching title give 2 + 1 + 0 = 3.
  const score = fragments.length + Number(contains(title)) + Number(tags.some(contains))
  return { score, fragments }
}

/** A plain substring search within one project: best first, then newest first. */
export function mockSearch(meetings: Meeting[], request: SearchRequest): SearchHit[] {
  const { project, tags = [] } = request
  const query = request.query.trim().toLowerCase()
  // Without text or tags there is nothing to look for, so the answer is empty rather than the
  // whole project.
  if (query === '' && tags.length === 0) return []

  // The sort by recency must precede the one by score: the latter is stable, so equal scores stay
  // newest first. With tags alone every hit scores 1 and recency decides.
  return meetings
    .filter((meeting) => projectOf(meeting) === project)
    .filter((meeting) => matchesAnyTag(meeting.tags, tags))
    .sort(compareMeetingsByRecency)
    .map((meeting) => ({
      meetingId: meeting.id,
      title: meeting.title,
      project,
      date: meeting.date,
      ...(query === '' ? { score: 1, fragments: [] } : match(meeting, query)),
    }))
    .filter((hit) => hit.score > 0)
    .sort((a, b) => b.score - a.score)
}
