/*
 * Turns the callbacks of one streamed agent call into events for any number of listeners.
 * Listeners subscribe through `pushes`, and a question put through the returned `askAgentStream`
 * reaches them as chunks and then an ending.
 */
import type {
  AgentStreamChunk,
  AgentStreamDone,
  AgentStreamPushes,
  KeloApi,
} from '../../shared/api/index.ts'
import { createListeners } from '../../shared/listeners.ts'

const never = () => () => {}

/** The page expects an answer as pushes, which here no main process is there to send. */
export function pushAgentAnswers(api: Pick<KeloApi, 'askAgentStream'>) {
  const chunks = createListeners<[AgentStreamChunk]>()
  const endings = createListeners<[AgentStreamDone]>()

  const pushes: AgentStreamPushes = {
    onAgentStreamChunk: chunks.add,
    onAgentStreamDone: endings.add,
    onAgentStreamToolCalls: never,
    onAgentStreamError: never,
  }

  const askAgentStream: KeloApi['askAgentStream'] = (request) => {
    // Settling the id before the call lets every chunk and ending carry the same one, even when
    // the request came without an id.
    const { requestId = crypto.randomUUID() } = request
    return api.askAgentStream(
      { ...request, requestId },
      (delta) => chunks.emit({ requestId, delta }),
      (citation, budgetNote, a) => endings.emit({ requestId, citation, budgetNote, a }),
    )
  }

  return { pushes, askAgentStream }
}
