/*
 * Keeps the agent's chats and their turns in two tables, and limits an account to its own chats
 * and those of guests. Ownership is checked inside the SQL that lists, reads, touches, retitles or
 * deletes a chat, so a hidden chat looks just like one that does not exist. A turn is stored only
 * after its chat has been touched, and the time written by that touch orders the list. Citations
 * and attached meetings are saved as JSON and turned back into lists on reading.
 */
import { randomUUID } from 'node:crypto'
import {
  type AgentConversation,
  type AgentConversationSummary,
  type AgentMessage,
  type StoredAgentCitation,
  UNKNOWN_CITATION_FALLBACK,
} from '@kelo/shared-types'
import { type AppendAgentMessageRequest, cutText } from '@kelo/validation'
import { z } from 'zod'
import { jsonParse } from '../../../shared/json.ts'
import { type Connection, transact } from '../database/sqlite.ts'

const DEFAULT_LIST_SIZE = 20
/**
 * Counted without the ellipsis, which a shortened title carries on top.
 */
const AGENT_CONVERSATION_TITLE_MAX_LEN = 60

/** A chat begun without an account is everyone's; any other belongs to its account alone. */
const VISIBLE = '(account_email IS NULL OR account_email = ?)'

/** The signed-in account's e-mail address. */
type Account = string | null

/**
 * A row as the query returns it, with both lists still JSON text; toMessage parses them.
 */
interface MessageRow extends Omit<AgentMessage, 'citation' | 'attachedMeetings'> {
  citation: string
  attachedMeetings: string | null
}

export function conversationOperations(db: Connection, now: () => number) {
  // With a null account the comparison with account_email is never true in SQL, so guest chats
  // alone remain. Among equal times, rowid puts the chat inserted later first.
  const listVisible = db.prepare<[Account, number], AgentConversationSummary>(
    `SELECT id, title, updated_at AS updatedAt FROM agent_conversations
     WHERE ${VISIBLE} ORDER BY updated_at DESC, rowid DESC LIMIT ?`,
  )
  const getVisible = db.prepare<[string, Account], Omit<AgentConversation, 'messages'>>(
    `SELECT id, title, project_id AS projectId FROM agent_conversations WHERE id = ? AND ${VISIBLE}`,
  )
  // Has no account check of its own, so getVisible must have found the chat first.
  const listMessages = db.prepare<[string], MessageRow>(
    `SELECT id, seq, question, answer, citations_json AS citation,
            scope_meeting_id AS scopeMeetingId, attached_meetings_json AS attachedMeetings,
            created_at AS createdAt
     FROM agent_messages WHERE conversation_id = ? ORDER BY seq`,
  )
  const insertConversation = db.prepare(
    `INSERT INTO agent_conversations (id, title, created_at, updated_at, project_id, account_email)
     VALUES (@id, @title, @at, @at, @projectId, @account)`,
  )
  // The insert works out the next seq itself: a chat without turns has no max, so coalesce gives
  // 0, and after seq 0 comes 1.
  const insertMessage = db.prepare(
    `INSERT INTO agent_messages (
       id, conversation_id, seq, question, answer, citations_json, scope_meeting_id,
       attached_meetings_json, created_at
     ) VALUES (
       @id, @conversationId,
       (SELECT coalesce(max(seq) + 1, 0) FROM agent_messages WHERE conversation_id = @conversationId),
       @question, @answer, @citation, @scopeMeetingId, @attachedMeetings, @at
     )`,
  )
  const touchVisible = db.prepare(
    `UPDATE agent_conversations SET updated_at = ? WHERE id = ? AND ${VISIBLE}`,
  )
  const retitleVisible = db.prepare(
    `UPDATE agent_conversations SET title = ?, updated_at = ? WHERE id = ? AND ${VISIBLE}`,
  )
  const deleteVisible = db.prepare(`DELETE FROM agent_conversations WHERE id = ? AND ${VISIBLE}`)
  // Compares the address alone, so guest chats, whose account_email is NULL, are kept.
  const deleteOwned = db.prepare('DELETE FROM agent_conversations WHERE account_email = ?')

  return {
    /** The most recently changed first. */
    listAgentConversations(limit = DEFAULT_LIST_SIZE, account: Account = null) {
      return listVisible.all(account, limit)
    },

    getAgentConversation(id: string, account: Account = null): AgentConversation | null {
      const conversation = getVisible.get(id, account)
      if (!conversation) return null
      return { ...conversation, messages: listMessages.all(id).map(toMessage) }
    },

    createAgentConversation(
      { firstQuestion, projectId }: { firstQuestion: string; projectId?: string | null },
      account: Account = null,
    ): { id: string } {
      const id = randomUUID()
      const title = truncateAgentConversationTitle(firstQuestion)
      insertConversation.run({ id, title, at: now(), projectId: projectId ?? null, account })
      return { id }
    },

    appendAgentMessage(turn: AppendAgentMessageRequest, account: Account = null): void {
      const at = now()
      transact(db, () => {
        // The touch doubles as the permission check. No changed row means that the chat is absent
        // or belongs to another account, and the throw comes before the turn is inserted. The
        // shared transaction also undoes the touch if the insert fails.
        if (touchVisible.run(at, turn.conversationId, account).changes === 0) {
          throw new Error(`Agent conversation not found: ${turn.conversationId}`)
        }
        insertMessage.run({
          ...turn,
          id: randomUUID(),
          citation: JSON.stringify(turn.citation),
          attachedMeetings: JSON.stringify(turn.attachedMeetings),
          at,
        })
      })
    },

    updateAgentConversationTitle(id: string, title: string, account: Account = null): void {
      // A chat that the account cannot see is passed over in silence, where appendAgentMessage
      // would throw. A successful retitle also moves the chat up the list.
      retitleVisible.run(truncateAgentConversationTitle(title), now(), id, account)
    },

    deleteAgentConversation(id: string, account: Account = null): void {
      deleteVisible.run(id, account)
    },

    /** For an account that is no more. */
    deleteAgentConversationsOf(email: string): void {
      deleteOwned.run(email)
    },
  }
}

function truncateAgentConversationTitle(text: string): string {
  const title = text.trim()
  if (title.length <= AGENT_CONVERSATION_TITLE_MAX_LEN) return title
  return `${cutText(title, AGENT_CONVERSATION_TITLE_MAX_LEN)}…`
}

function toMessage(row: MessageRow): AgentMessage {
  // A value that is no list reads as no attached meetings, so the rest of the turn can still be
  // shown.
  const attached = jsonParse(row.attachedMeetings)
  return {
    ...row,
    citation: parseAgentCitations(row.citation),
    attachedMeetings: Array.isArray(attached) ? attached : [],
  }
}

/** Early versions saved one object in place of a list. */
const singleCitation = z
  .object({ title: z.string().optional(), tc: z.string().optional() })
  .catch({})

function parseAgentCitations(json: string): StoredAgentCitation[] {
  const value = jsonParse(json)
  if (Array.isArray(value)) return value
  // The saved fields are spread last so that they win: an object with a title alone keeps it and
  // takes tc from the fallback. A value that is no object, or whose title or tc is not a string,
  // leaves the fallback unchanged.
  return [{ ...UNKNOWN_CITATION_FALLBACK, ...singleCitation.parse(value) }]
}
