import { z } from 'zod'
import { id, meetingKind } from '../fields.ts'
import {
  AGENT_ANSWER_MAX_CHARS,
  AGENT_CITATION_TC_MAX_CHARS,
  AGENT_CITATION_TITLE_MAX_CHARS,
  AGENT_CONVERSATION_TITLE_MAX,
  AGENT_FRAGMENTS_MAX_COUNT,
  AGENT_QUERY_MAX_CHARS,
  MEETING_TITLE_MAX,
} from '../limits.ts'
import { text, trimmedText } from '../text.ts'

export const createAgentConversationSchema = z.object({
  firstQuestion: text(1, AGENT_QUERY_MAX_CHARS),
  projectId: z.string().nullable().default(null),
})
export type CreateAgentConversationRequest = z.output<typeof createAgentConversationSchema>

export const savedCitationSchema = z.object({
  meetingId: id,
  title: text(1, AGENT_CITATION_TITLE_MAX_CHARS),
  tc: text(1, AGENT_CITATION_TC_MAX_CHARS),
  kind: meetingKind.optional(),
})

export const appendAgentMessageSchema = z.object({
  conversationId: id,
  question: text(1, AGENT_QUERY_MAX_CHARS),
  answer: text(0, AGENT_ANSWER_MAX_CHARS),
  citation: z.array(savedCitationSchema).max(AGENT_FRAGMENTS_MAX_COUNT),
  scopeMeetingId: id.nullable(),
  attachedMeetings: z
    .array(z.object({ id, name: text(1, MEETING_TITLE_MAX) }))
    .max(AGENT_FRAGMENTS_MAX_COUNT)
    .default([]),
})
export type AppendAgentMessageRequest = z.output<typeof appendAgentMessageSchema>

export const renameAgentConversationSchema = z.object({
  id,
  title: trimmedText(1, AGENT_CONVERSATION_TITLE_MAX),
})
