import { FRAGMENT_BLOCK_JOIN, type SearchHit } from '@kelo/shared-types'
import type { AgentContextFragment } from '@kelo/validation'
import { combineContext } from './blocks.ts'
import { buildFromSearchFragments, findSource, narrowHits, type Source } from './fragments.ts'
import {
  type AgentContextScope,
  type FullText,
  interleave,
  type SearchMeetings,
  searchForScope,
} from './scope.ts'
import { buildFullMeetingContext } from './transcript.ts'

/** Every round is paid for in full, so those after the first carry less. */
const FOLLOW_UP_CONTEXT_MAX_CHARS = 20_000

export interface AssembleAgentContextResult extends Partial<Source> {
  context: string
  /** Absent for one meeting. The service tells that from an empty index by the field's presence. */
  fragments?: AgentContextFragment[]
  /** The evidence that `context` holds; absent for a whole transcript. */
  hits?: SearchHit[]
}

interface AssembleOptions {
  scope: AgentContextScope
  searchMeetings: SearchMeetings
  fragmentCharBudget: number
}

function finishFromHits(
  scope: AgentContextScope,
  hits: SearchHit[],
  budget: number,
): AssembleAgentContextResult {
  const { context, fragments, sentHits } = buildFromSearchFragments(hits, budget)
  return {
    context,
    ...findSource(sentHits),
    ...(scope.kind !== 'meeting' && { fragments }),
    hits: sentHits,
  }
}

/** The whole transcript. One that is too long goes from its start, behind what the search found. */
function transcriptContext(
  fullText: FullText,
  hits: SearchHit[],
  budget: number,
  ceiling = Number.POSITIVE_INFINITY,
): string {
  const whole = buildFullMeetingContext(fullText, Number.POSITIVE_INFINITY)
  if (whole.length <= budget) return whole
  const found = buildFromSearchFragments(hits, budget).context
  const taken = found ? found.length + FRAGMENT_BLOCK_JOIN.length : 0
  const start = buildFullMeetingContext(fullText, budget - taken, ceiling - taken)
  return combineContext(found, start)
}

/** The context of a question's first round. `ceiling` is what the attachments leave for it. */
export async function assembleAgentContext(
  question: string,
  { scope, searchMeetings, fragmentCharBudget, ceiling }: AssembleOptions & { ceiling?: number },
): Promise<AssembleAgentContextResult> {
  // Also with the whole transcript at hand: the search supplies the citation.
  const hits = await searchForScope(question, scope, searchMeetings)
  if (scope.kind !== 'meeting' || !scope.fullText) {
    return finishFromHits(scope, hits, fragmentCharBudget)
  }
  const context = transcriptContext(scope.fullText, hits, fragmentCharBudget, ceiling)
  return { context, ...findSource(hits) }
}

function withoutRepeats(hits: SearchHit[]): SearchHit[] {
  const seen = new Set<string>()
  return narrowHits(hits, ({ tc, text }, { meetingId }) => {
    const identity = JSON.stringify([meetingId, tc, text])
    if (seen.has(identity)) return false
    seen.add(identity)
    return true
  })
}

/** The context of a search round: what its queries find, then as much earlier evidence as fits. */
export async function assembleMergedAgentContext(
  options: AssembleOptions & { queries: string[]; previousHits: SearchHit[] },
): Promise<AssembleAgentContextResult> {
  const { queries, previousHits, scope, searchMeetings, fragmentCharBudget } = options
  const found: SearchHit[][] = []
  for (const query of queries) found.push(await searchForScope(query, scope, searchMeetings))
  const hits = withoutRepeats([...interleave(found), ...previousHits])
  return finishFromHits(scope, hits, Math.min(fragmentCharBudget, FOLLOW_UP_CONTEXT_MAX_CHARS))
}
