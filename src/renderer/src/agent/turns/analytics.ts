// Statistics get closed values and a bounded model id, never a word of what was asked or answered.

import {
  AGENT_SEARCH_ROUNDS,
  ANALYTICS_MODEL_ID_REGEX,
  type AnalyticsAgentScope,
  type AnalyticsEventParams,
} from '@kelo/validation'
import type { AgentContextScope } from '../context/scope.ts'
import type { ToolLoopRoundState } from './roundState.ts'
import type { TurnState } from './turns.ts'

export function modelParam(id: string | undefined): { model?: string } {
  return id !== undefined && ANALYTICS_MODEL_ID_REGEX.test(id) ? { model: id } : {}
}

function analyticsScope({ kind }: AgentContextScope): AnalyticsAgentScope {
  return kind === 'whole-base' ? 'base' : kind
}

export function answerReceivedParams(
  round: ToolLoopRoundState,
  streamed: boolean,
): AnalyticsEventParams['agent_answer_received'] {
  return {
    ...modelParam(round.sentModelId),
    scope: analyticsScope(round.scope),
    search_rounds: AGENT_SEARCH_ROUNDS[round.roundIndex] ?? '3',
    streamed,
  }
}

/** Null for a turn that has not passed the consent gate, and so has no scope yet. */
export function turnStoppedParams(
  state: TurnState,
): AnalyticsEventParams['agent_turn_stopped'] | null {
  if (state.phase === 'searching') return { scope: analyticsScope(state.scope), phase: 'searching' }
  if (state.phase !== 'streaming') return null
  // To the user a later round is still a search until its first words arrive.
  const looksLikeSearch = state.round.roundIndex > 0 && state.deltas.length === 0
  return {
    scope: analyticsScope(state.round.scope),
    phase: looksLikeSearch ? 'searching' : 'answering',
  }
}
