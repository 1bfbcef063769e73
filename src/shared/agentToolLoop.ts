import { AGENT_MAX_TOOL_ROUNDS } from '@kelo/shared-types'

export type ToolLoopRoundResult =
  { action: 'final' } | { action: 'ask-again'; updatedContext: string }

/**
 * Decides what follows the round that has just ended. A search result replaces the context, since
 * the caller has already merged the earlier fragments into it.
 */
export function nextToolLoopAction(
  roundIndex: number,
  reply: { kind: 'answer' | 'toolCalls' },
  searchResultText: string | undefined,
  existingContext: string,
): ToolLoopRoundResult {
  if (reply.kind === 'answer' || roundIndex >= AGENT_MAX_TOOL_ROUNDS) return { action: 'final' }
  return { action: 'ask-again', updatedContext: searchResultText || existingContext }
}
