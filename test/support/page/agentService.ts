/*
 * Plays the main process's side of an assistant conversation. `askAgentStream` records each parsed
 * request and answers only with its id; the reply itself goes out as pushes, when the test calls a
 * helper such as `say` or `finish`. Those helpers stamp their push with the id of the newest
 * request, so a question has to be asked before a reply is played.
 */
import type { ModelDescriptor } from '@kelo/shared-types'
import { type AgentQueryRequest, agentQuerySchema } from '@kelo/validation'
import { act } from '@testing-library/react'
import type { KeloBridge } from '../../../src/renderer/src/kelo.ts'
import type { AgentStreamDone } from '../../../src/shared/api/index.ts'
import { anAccount, someSettings } from '../builders.ts'
import { push } from './fakePage.ts'
import { settle } from './startApp.tsx'

const WINDOW = { contextWindow: 128_000, maxOutputTokens: 4096 }
const MODELS: ModelDescriptor[] = [
  { id: 'swift', label: 'Swift', costMultiplier: 1, ...WINDOW },
  { id: 'deep', label: 'Deep', costMultiplier: 4, ...WINDOW },
  { id: 'even', label: 'Even', costMultiplier: 1.2, ...WINDOW },
]

/** The main process of an account that has consented. The test plays the latest round's pushes. */
export function agentService() {
  const requests: AgentQueryRequest[] = []
  // Looked up at each push, so after a second question the pushes carry the second id. Before any
  // question it is an empty string.
  const requestId = () => requests.at(-1)?.requestId ?? ''
  let conversations = 0

  const api: Partial<KeloBridge> = {
    getAuth: async () => anAccount(),
    refreshMe: async () => anAccount(),
    getSettings: async () => someSettings({ cloudConsentAt: '2026-01-01T00:00:00Z' }),
    getModels: async () => MODELS,
    searchMeetingsForAgent: async () => [],
    listAgentConversations: async () => [],
    createAgentConversation: async () => ({ id: `c${++conversations}` }),
    async askAgentStream(request) {
      // A request that fails the schema throws before it is stored: the caller's promise rejects,
      // and `requestId` still gives the previous round.
      requests.push(agentQuerySchema.parse(request))
      return requestId()
    },
  }

  async function play(send: (round: { requestId: string }) => void): Promise<void> {
    // `act` applies the React updates that the push causes, and `settle` then waits for the
    // promises those updates started.
    act(() => send({ requestId: requestId() }))
    await settle()
  }

  const say = (delta: string) => play((round) => push('kelo:agentStreamChunk', { ...round, delta }))
  const finish = (done: Partial<AgentStreamDone> = {}) =>
    play((round) => push('kelo:agentStreamDone', { ...round, citation: [], ...done }))

  return {
    api,
    /** Only those that passed the channel's schema. */
    requests,
    say,
    finish,
    async answer(a: string, done?: Partial<AgentStreamDone>): Promise<void> {
      await say(a)
      // The text goes out twice, as one chunk and as `a` of the final push, unless `done` brings
      // its own `a`.
      await finish({ a, ...done })
    },
    refuse: (error: string) => play((round) => push('kelo:agentStreamError', { ...round, error })),
    search(...queries: string[]) {
      const calls = queries.map(
        (query) => ({ id: query, name: 'search_meetings', args: { query } }) as const,
      )
      return play((round) => push('kelo:agentStreamToolCalls', { ...round, calls }))
    },
  }
}
