/*
 * Runs one agent round over a server-sent event stream. The request goes out through the shared
 * authorization, text deltas reach the caller as they arrive, and the first frame of another kind
 * settles the promise. The session epoch is taken once, before the request, then checked before
 * reading and on each frame, so a change of account stops delivery.
 */
import { SEARCH_TOOL_NAME } from '@kelo/shared-types'
import {
  AGENT_ANSWER_MAX_CHARS,
  type AgentReply,
  type AgentRequest,
  type AgentStreamFrame,
} from '@kelo/validation'
import { readFrames, STREAM_INTERRUPTED } from './agentFrames.ts'
import type { Authorization } from './authorization.ts'
import { assertEpoch, type Epoch, type Session } from './session.ts'
import { assertOk, discard, type Transport } from './transport.ts'

interface AgentStreamDeps {
  transport: Transport
  session: Session
  authorization: Authorization
}

interface AgentCall {
  request: AgentRequest
  onDelta: (text: string) => void
  signal?: AbortSignal
}

/** One round of the agent: pieces of text as they are written, then how the round ended. */
export async function streamAgentReply(
  deps: AgentStreamDeps,
  call: AgentCall,
): Promise<AgentReply> {
  const epoch = deps.session.epoch()
  try {
    const response = await openStream(deps, call, epoch)
    return await readReply(response, call, epoch)
  } catch (error) {
    // The signal decides, not the error: after a cancel even an unrelated failure resolves as
    // `aborted`.
    if (call.signal?.aborted) return { kind: 'aborted' }
    throw error
  }
}

async function openStream(
  { transport, authorization }: AgentStreamDeps,
  { request, signal }: AgentCall,
  epoch: Epoch,
): Promise<Response> {
  const headers = { accept: 'text/event-stream' }
  const response = await authorization.sendAuthorized(
    (token) => transport.send('POST', '/agent/stream', { body: request, headers, token, signal }),
    { epoch },
  )
  await assertOk(response)
  return response
}

async function readReply(
  response: Response,
  { onDelta, signal }: AgentCall,
  epoch: Epoch,
): Promise<AgentReply> {
  if (!response.body) throw new Error('Kelo: /agent/stream response has no body')
  // `assertEpoch` gets no response, so the unread body has to be released before it throws.
  if (!epoch()) discard(response)
  assertEpoch(epoch)

  let length = 0
  // Leaving the loop, in whichever way, closes the connection.
  for await (const frame of readFrames(response.body)) {
    signal?.throwIfAborted()
    assertEpoch(epoch)
    if (!('delta' in frame)) return replyOf(frame)
    // Counted before delivery, in UTF-16 units over the whole reply: a delta that lands exactly on
    // the limit is passed on, one that crosses it is not.
    length += frame.delta.length
    // The page would stand still over it, and could not store it.
    if (length > AGENT_ANSWER_MAX_CHARS) break
    onDelta(frame.delta)
  }
  // Reached when the stream ends without a closing frame, and also by the `break` above.
  throw new Error(STREAM_INTERRUPTED)
}

function replyOf(frame: Exclude<AgentStreamFrame, { delta: string }>): AgentReply {
  if ('error' in frame) throw new Error(frame.error)
  if ('toolCalls' in frame) return { kind: 'toolCalls', calls: frame.toolCalls }
  if ('toolSearch' in frame) {
    // This frame holds only the search arguments, so a fixed id completes the single call.
    const call = { id: 'legacy_0', name: SEARCH_TOOL_NAME, args: frame.toolSearch } as const
    return { kind: 'toolCalls', calls: [call] }
  }
  const { citation, budgetNote, a } = frame
  return {
    kind: 'answer',
    citation,
    ...(budgetNote !== undefined && { budgetNote }),
    ...(a !== undefined && { a }),
  }
}
