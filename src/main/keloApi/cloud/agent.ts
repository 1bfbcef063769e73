/*
 * Sends questions to the assistant and keeps the conversations of the current account. What is
 * sent passes through `account.withConsent`, which rejects before the request without a recorded
 * yes and withdraws that yes when the service refuses it. Streamed requests are also registered
 * with the shared abort tracker, so a separate call can stop them by id. Conversations are local:
 * the store gets the email as it is at the time of the call, null when nobody is signed in.
 */
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { BackendClient } from '../../backend/backendClient.ts'
import type { AbortTracker } from '../abortTracker.ts'
import type { Members } from '../members.ts'
import type { AccountState } from './accountState.ts'

interface AgentDeps {
  backend: Pick<BackendClient, 'agent' | 'agentStream' | 'consent' | 'getModels'>
  account: AccountState
  agentRequests: AbortTracker
  store: RealMeetingStore
}

export function agentMembers({ backend, account, agentRequests, store }: AgentDeps) {
  return {
    async setCloudConsent() {
      if (!account.email()) {
        throw new Error('Kelo: cannot record cloud consent, no signed-in account is known')
      }
      // The service first: a record here alone would show a consent that the service refuses.
      await backend.consent('dialog')
      account.markLocalConsent(account.email(), true)
    },

    askAgent: (request) => account.withConsent(() => backend.agent(request)),

    async askAgentStream(request, onDelta, onCitation, onToolCalls) {
      const { requestId = '' } = request
      const ask = (signal?: AbortSignal) => backend.agentStream(request, onDelta, signal)
      // Tracking sits inside the consent check, so a refused question never registers a key.
      // Without a `requestId` the request runs with no signal and cannot be cancelled.
      const reply = await account.withConsent(() =>
        requestId ? agentRequests.track(requestId, ask) : ask(),
      )

      // The text has already gone through `onDelta`. A reply of another kind, such as that of a
      // stopped round, calls neither callback.
      if (reply.kind === 'answer') onCitation?.(reply.citation, reply.budgetNote, reply.a)
      if (reply.kind === 'toolCalls') onToolCalls?.(reply.calls)
      return requestId
    },

    cancelAgentStream: async (requestId) => agentRequests.abort(requestId),
    getModels: () => backend.getModels(),

    listAgentConversations: async (limit) => store.listAgentConversations(limit, account.email()),
    getAgentConversation: async (id) => store.getAgentConversation(id, account.email()),
    createAgentConversation: async (request) =>
      store.createAgentConversation(request, account.email()),
    appendAgentMessage: async (request) => store.appendAgentMessage(request, account.email()),
    renameAgentConversation: async (id, title) =>
      store.renameAgentConversation(id, title, account.email()),
    deleteAgentConversation: async (id) => store.deleteAgentConversation(id, account.email()),
  } satisfies Members
}
