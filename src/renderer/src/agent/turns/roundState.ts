import {
  AGENT_MAX_TOOL_ROUNDS,
  type AgentCitation,
  NO_TIMECODE,
  type SearchHit,
} from '@kelo/shared-types'
import type { AgentContextFragment, AgentHistoryTurn, AgentQueryRequest } from '@kelo/validation'
import { nextToolLoopAction } from '../../../../shared/agentToolLoop.ts'
import type { AssembleAgentContextResult } from '../context/assemble.ts'
import { combineContext } from '../context/blocks.ts'
import type { AgentContextScope } from '../context/scope.ts'

/** What a round is asked with. A search replaces the evidence; the rest holds for the whole turn. */
export interface ToolLoopRoundState {
  query: string
  scope: AgentContextScope
  history: AgentHistoryTurn[]
  attachedContext: string
  fragmentCharBudget: number
  /** The user's pick. Without one the service takes its default. */
  model: string | undefined
  /** The model that the budget was made for, which is the one that statistics name. */
  sentModelId: string | undefined

  /** Also the number of searches that the service has asked for so far. */
  roundIndex: number
  context: string
  fragments: AgentContextFragment[] | undefined
  previousHits: SearchHit[]
  /** At most one. */
  localCitations: AgentCitation[]
}

const cite = ({ meetingId, title, date }: SearchHit, tc: string): AgentCitation => ({
  meetingId,
  title: `${title} · ${date}`,
  tc,
})

export function firstCitations(
  scope: AgentContextScope,
  { topHit, topFragment }: AssembleAgentContextResult,
): AgentCitation[] {
  // The whole transcript was the context, so no single moment of it is claimed.
  const tc = scope.kind === 'meeting' ? NO_TIMECODE : topFragment?.tc
  return topHit && tc !== undefined ? [{ ...cite(topHit, tc), kind: topHit.kind }] : []
}

export function scopeMeetingId({ scope }: ToolLoopRoundState): string | null {
  return scope.kind === 'meeting' ? scope.meetingId : null
}

export function buildRoundRequest(round: ToolLoopRoundState, requestId: string): AgentQueryRequest {
  return {
    mode: 'query',
    query: round.query,
    context: combineContext(round.attachedContext, round.context),
    meetingId: scopeMeetingId(round) ?? undefined,
    requestId,
    history: round.history,
    fragments: round.fragments,
    model: round.model,
    scope: round.scope.kind,
    toolCalling: { round: round.roundIndex },
  }
}

type ToolSearchRoundPlan = 'search' | 'meeting-scope' | 'cap-reached'

/** The service offers its search tool neither for one meeting nor in the last round. */
export function planToolSearchRound({
  scope,
  roundIndex,
}: ToolLoopRoundState): ToolSearchRoundPlan {
  if (scope.kind === 'meeting') return 'meeting-scope'
  return roundIndex >= AGENT_MAX_TOOL_ROUNDS ? 'cap-reached' : 'search'
}

/** A search that finds nothing keeps the context, and with it the index that its numbers need. */
export function applySearchRoundResult(
  round: ToolLoopRoundState,
  { context, fragments, hits = [], topHit, topFragment }: AssembleAgentContextResult,
): ToolLoopRoundState {
  const next = nextToolLoopAction(round.roundIndex, { kind: 'toolCalls' }, context, round.context)
  return {
    ...round,
    roundIndex: round.roundIndex + 1,
    context: next.action === 'ask-again' ? next.updatedContext : round.context,
    ...(context !== '' && { fragments, previousHits: hits }),
    localCitations: topHit && topFragment ? [cite(topHit, topFragment.tc)] : [],
  }
}

/** Null when the stream is not what the service finalised. An older service sends no final text. */
export function reconcileFinalAnswer(streamed: string, final: string | undefined): string | null {
  if (final === undefined) return streamed
  return streamed.trim() === final.trim() ? final : null
}

/** Without numbered fragments the service can only make up a citation, so for one meeting ours wins. */
export function resolveFinalCitations(
  { scope, localCitations }: ToolLoopRoundState,
  fromService: AgentCitation[],
): AgentCitation[] {
  const [preferred, fallback] =
    scope.kind === 'meeting' ? [localCitations, fromService] : [fromService, localCitations]
  return preferred.length > 0 ? preferred : fallback
}
