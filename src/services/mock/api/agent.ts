/*
 * Picks a canned reply by the words of the question and returns it whole or through the stream
 * callbacks. Both ways of asking share `cannedReply`, so the same question gets the same answer.
 */
import type { AgentRequest } from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import { AGENT_REPLIES, type Topic } from '../seed/agentReplies.ts'
import { seedTemplates } from '../seed/templates.ts'

const KEYWORDS: [RegExp, Topic][] = [
  [/бюджет/i, 'budget'],
  [/задач/i, 'tasks'],
  [/письм|follow/i, 'followup'],
]

function cannedReply(request: AgentRequest) {
  const question = 'query' in request ? request.query : ''
  // The first pattern that matches wins, so a question with both "бюджет" and "задач" gets the
  // budget reply. A request without `query` becomes an empty question and falls through to the
  // recap.
  const topic = KEYWORDS.find(([keyword]) => keyword.test(question))?.[1] ?? 'recap'
  return structuredClone(AGENT_REPLIES[topic])
}

/** An agent with four answers and no memory, and templates that a reload brings back. */
export function agentOperations() {
  return {
    askAgent: async (request) => ({ kind: 'answer', ...cannedReply(request) }),
    async askAgentStream(request, onDelta, onCitation) {
      const { a, citation } = cannedReply(request)
      // The whole answer goes out as a single delta, before the returned promise resolves with the
      // id.
      onDelta(a)
      onCitation?.(citation, undefined, a)
      return request.requestId ?? crypto.randomUUID()
    },
    listAgentConversations: async () => [],
    getAgentConversation: async () => null,
    createAgentConversation: async () => ({ id: crypto.randomUUID() }),
    getModels: async () => [],

    listTemplates: async () => seedTemplates(),
    createTemplate: async (template) => ({ ...template, id: crypto.randomUUID(), builtin: false }),
    updateTemplate: async (_id, patch) => patch,
    deleteTemplate: async () => {},
  } satisfies Partial<KeloApi>
}
