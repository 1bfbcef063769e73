import type { SearchFragment, SearchHit } from '@kelo/shared-types'
import { AGENT_FRAGMENTS_MAX_COUNT, type AgentContextFragment } from '@kelo/validation'
import { createBlockList, formatBlock, spokenBy } from './blocks.ts'

interface FragmentFillResult {
  context: string
  /** The service resolves the numbers that the model cites against this. */
  fragments: AgentContextFragment[]
  /** The hits, narrowed to the fragments that went in. */
  sentHits: SearchHit[]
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

  function take(fragment: SearchFragment, hit: SearchHit): boolean {
    const n = fragments.length + 1
    if (n > AGENT_FRAGMENTS_MAX_COUNT) return false
    const block = formatFragment(n, hit, fragment)
    if (!blocks.add(block)) return false

    const { meetingId, title, date, kind } = hit
    fragments.push({ n, meetingId, title, date, tc: fragment.tc, ...(kind && { kind }) })
    return true
  }

  const sentHits = narrowHits(hits, take)
  return { context: blocks.text(), fragments, sentHits }
}

/** What a citation made on this device points to. */
export interface Source {
  topHit: SearchHit
  topFragment: SearchFragment
}

/** The passage that fits most of the question. None if passages of several meetings fit as much. */
export function findSource(hits: SearchHit[]): Source | undefined {
  const passages = hits.flatMap((topHit) =>
    topHit.fragments.map((topFragment) => ({ topHit, topFragment })),
  )
  const fitOf = ({ topFragment }: Source) => topFragment.fit ?? 0
  const most = Math.max(...passages.map(fitOf))
  const [best, ...others] = passages.filter((passage) => fitOf(passage) === most)
  const isAlone = others.every(({ topHit }) => topHit.meetingId === best?.topHit.meetingId)
  return isAlone ? best : undefined
}
