/*
 * Ties the thread on screen to a saved conversation. Starting, loading and deleting go through
 * `replaceThread`, while `bindTurn` gives a turn a function that stores it later. Two generations
 * guard the waiting: `loads` lets only the latest load take effect, and `threads` keeps a
 * conversation created for an old thread from being adopted by a new one.
 */
import { type AgentCitation, type AgentMessage, NO_TIMECODE } from '@kelo/shared-types'
import {
  AGENT_CITATION_TITLE_MAX_CHARS,
  AGENT_FRAGMENTS_MAX_COUNT,
  cutText,
  savedCitationSchema,
} from '@kelo/validation'
import { createGeneration } from '../../../../shared/generation.ts'
import type { SaveTurn, Turns } from '../turns/turns.ts'
import type { AgentDeps } from './agentDeps.ts'
import { type ChatMessage, newEntry } from './agentState.ts'

/** The service's citations follow no rules of length, and one bad one would cost the whole turn. */
function storable(citations: AgentCitation[]): AgentCitation[] {
  // Mending comes before the check, so a long title or an empty time does not cost the citation.
  // The count is cut last, so that citations which fail the check take no places.
  return citations
    .map((citation) => ({
      ...citation,
      title: cutText(citation.title, AGENT_CITATION_TITLE_MAX_CHARS),
      tc: citation.tc || NO_TIMECODE,
    }))
    .filter((citation) => savedCitationSchema.safeParse(citation).success)
    .slice(0, AGENT_FRAGMENTS_MAX_COUNT)
}

/**
 * The stored message's id serves as the turn id, and the defaults of `newEntry` make it a finished
 * turn without an error.
 */
function entryOf(message: AgentMessage): ChatMessage {
  const { id, question: q, answer: a, citation: citations, createdAt, attachedMeetings } = message
  return newEntry({ turnId: id, q, a, citations, createdAt, attachedMeetings })
}

interface ConversationDeps extends Pick<AgentDeps, 'store' | 'actions'> {
  turns: Pick<Turns, 'discardPendingConsent'>
}

export type Conversations = ReturnType<typeof createConversations>

/** Which saved conversation the thread is, and where its answers go. */
export function createConversations({ store, actions, turns }: ConversationDeps) {
  const loads = createGeneration()
  const threads = createGeneration()

  function replaceThread(activeConversationId: string | null, thread: ChatMessage[]): void {
    threads.next()
    // A question parked at the consent dialog belongs to the thread that is being replaced.
    turns.discardPendingConsent()
    store.set({ activeConversationId, thread, historyTruncatedHint: false })
  }

  function startNewConversation(): void {
    // A load still on its way would otherwise put its conversation over the new chat.
    loads.next()
    replaceThread(null, [])
  }

  /** A turn is stored where it was asked, whichever conversation is open when it is answered. */
  function bindTurn(): SaveTurn {
    // Both are read when the turn is bound; by the time of the answer the user may have opened
    // something else.
    const boundConversationId = store.get().activeConversationId
    const isSameThread = threads.current()

    async function createFor(firstQuestion: string): Promise<string> {
      const { id } = await actions.createAgentConversation({ firstQuestion, projectId: null })
      // Another turn of this thread may have set an id in the meantime, and that one is kept.
      const shouldAdopt = isSameThread() && store.get().activeConversationId === null
      if (shouldAdopt) store.set({ activeConversationId: id })
      return id
    }

    return async (turn) => {
      try {
        const conversationId = boundConversationId ?? (await createFor(turn.question))
        const citation = storable(turn.citation)
        await actions.appendAgentMessage({ ...turn, conversationId, citation })
      } catch (error) {
        // The answer stays on screen all the same.
        console.error('Kelo: failed to persist agent turn', error)
      }
    }
  }

  return {
    bindTurn,

    actions: {
      startNewConversation,

      async loadConversation(id: string): Promise<void> {
        const isLatest = loads.next()
        const saved = await actions.getAgentConversation(id)
        // Without a saved conversation the present thread stays.
        if (saved && isLatest()) replaceThread(saved.id, saved.messages.map(entryOf))
      },

      async deleteConversation(id: string): Promise<void> {
        await actions.deleteAgentConversation(id)
        // Looked at after the deletion, so a conversation opened during the wait is not cleared,
        // and a failed deletion leaves the thread alone.
        if (store.get().activeConversationId === id) replaceThread(null, [])
      },
    },
  }
}
