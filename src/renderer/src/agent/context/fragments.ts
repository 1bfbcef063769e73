import type { SearchFragment, SearchHit } from '@kelo/shared-types'
import { AGENT_FRAGMENTS_MAX_COUNT, type AgentContextFragment } from '@kelo/validation'
import { createBlockList, formatBlock, spokenBy } from './blocks.ts'

/** The lead that a meeting needs over the next one before it is named as the source. */
const CITATION_AMBIGUITY_MARGIN = 0.15

interface FragmentFillResult {
  context: string
  /** The service resolves the numbers that the model cites against this. */
  fragments: AgentContextFragment[]
  /** The hits, narrowed to the fragments that went in. */
  sentHits: SearchHit[]
  /** Only of the fragments that match best. */
  charsByMeetingId: Map<string, number>
}

function formatFragment(n: number, hit: SearchHit, fragment: SearchFragment): string {
  const { tc, speakerName, text } = fragment
  return hit.kind === 'note'
    ? formatBlock(`Fragment ${n} — Note`, [hit.title], text)
    : formatBlock(`Fragment ${n} — Meeting`, [hit.title, hit.date, tc], spokenBy(speakerName, text))
}

/** Keeps the fragments that `keep` accepts, asked in order, and the hits that still have one. */
export function narrowHits(
  hits: SearchHit[],
  keep: (fragment: SearchFragment, hit: SearchHit) => boolean,
): SearchHit[] {
  return hits
    .map((hit) => ({ ...hit, fragments: hit.fragments.filter((fragment) => keep(fragment, hit)) }))
    .filter((hit) => hit.fragments.length > 0)
}

/** Numbers the fragments in order. One that does not fit is skipped; a shorter one may follow. */
export function buildFromSearchFragments(hits: SearchHit[], budget: number): FragmentFillResult {
  const blocks = createBlockList(budget)
  const fragments: AgentContextFragment[] = []
  const charsByMeetingId = new Map<string, number>()
  let strongest = 0

  function take(fragment: SearchFragment, hit: SearchHit): boolean {
    const n = fragments.length + 1
    if (n > AGENT_FRAGMENTS_MAX_COUNT) return false
    const block = formatFragment(n, hit, fragment)
    if (!blocks.add(block)) return false

    const { meetingId, title, date, kind } = hit
    fragments.push({ n, meetingId, title, date, tc: fragment.tc, ...(kind && { kind }) })
    // What holds the most of the question's words is the source, and of equals, what fits its hints.
    const strength = (fragment.matches ?? 0) + (hit.fitsHints ? 0.5 : 0)
    if (strength > strongest) charsByMeetingId.clear()
    strongest = Math.max(strongest, strength)
    if (strength === strongest) {
      charsByMeetingId.set(meetingId, (charsByMeetingId.get(meetingId) ?? 0) + block.length)
    }
    return true
  }

  const sentHits = narrowHits(hits, take)
  return { context: blocks.text(), fragments, sentHits, charsByMeetingId }
}

/** The meeting that gave the most text, or none when another gave nearly as much. */
export function selectCitationHit(
  hits: SearchHit[],
  charsByMeetingId: Map<string, number>,
): SearchHit | null {
  const [best, runnerUp] = [...charsByMeetingId].sort(([, a], [, b]) => b - a)
  if (!best) return hits[0] ?? null
  if (runnerUp && best[1] < runnerUp[1] * (1 + CITATION_AMBIGUITY_MARGIN)) return null
  return hits.find(({ meetingId }) => meetingId === best[0]) ?? null
}
