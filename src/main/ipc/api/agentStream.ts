/*
 * Starts one streamed agent answer and turns its callbacks into pushes, all tagged with the same
 * request id.
 */
import { randomUUID } from 'node:crypto'
import type { AgentRequest } from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import type { PushFn } from '../../../shared/channels/index.ts'

/** Returns the round's id at once. Its outcome reaches the page as pushes that carry that id. */
export function startAgentRound(api: KeloApi, push: PushFn, request: AgentRequest): string {
  // A caller that sends its own id knows it before the first push.
  const requestId = request.requestId ?? randomUUID()

  // Not awaited, so a rejection has to be caught here.
  api
    .askAgentStream(
      { ...request, requestId },
      (delta) => push('kelo:agentStreamChunk', { requestId, delta }),
      (citation, budgetNote, a) =>
        push('kelo:agentStreamDone', {
          requestId,
          citation,
          ...(budgetNote && { budgetNote }),
          ...(a !== undefined && { a }),
        }),
      (calls) => push('kelo:agentStreamToolCalls', { requestId, calls }),
    )
    .catch((failure: unknown) => {
      // An Error with an empty message also falls back to the code.
      const error = (failure instanceof Error && failure.message) || 'llm_unavailable'
      push('kelo:agentStreamError', { requestId, error })
    })

  return requestId
}
