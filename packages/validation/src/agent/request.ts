import { AGENT_MAX_TOOL_ROUNDS } from '@kelo/shared-types'
import { z } from 'zod'
import { id, meetingKind, projectName } from '../fields.ts'
import {
  AGENT_CONTEXT_MAX_CHARS,
  AGENT_FRAGMENT_DATE_MAX_CHARS,
  AGENT_FRAGMENT_TC_MAX_CHARS,
  AGENT_FRAGMENT_TITLE_MAX_CHARS,
  AGENT_FRAGMENTS_MAX_COUNT,
  AGENT_HISTORY_ANSWER_MAX_CHARS,
  AGENT_HISTORY_MAX_TURNS,
  AGENT_QUERY_MAX_CHARS,
  AGENT_TRANSCRIPT_MAX_CHARS,
  AGENT_TRANSCRIPT_MAX_SECONDS,
} from '../limits.ts'
import { summaryNotesSchema } from '../notes/schemas.ts'
import { text } from '../text.ts'

const agentBase = {
  meetingId: id.optional(),
  project: projectName.optional(),
  /** Chosen by the caller, to recognise this request's stream events and to cancel it. */
  requestId: id.optional(),
  model: id.optional(),
}

/** A numbered fragment of the context text. The service resolves the model's citations by `n`. */
export const agentContextFragmentSchema = z.object({
  n: z.int().min(1),
  meetingId: id,
  title: text(0, AGENT_FRAGMENT_TITLE_MAX_CHARS),
  date: text(0, AGENT_FRAGMENT_DATE_MAX_CHARS),
  tc: text(0, AGENT_FRAGMENT_TC_MAX_CHARS),
  kind: meetingKind.optional(),
})
export type AgentContextFragment = z.output<typeof agentContextFragmentSchema>

export const agentHistoryTurnSchema = z.object({
  q: text(0, AGENT_QUERY_MAX_CHARS),
  a: text(0, AGENT_HISTORY_ANSWER_MAX_CHARS),
})
export type AgentHistoryTurn = z.output<typeof agentHistoryTurnSchema>

export const agentQuerySchema = z.object({
  mode: z.literal('query').default('query'),
  query: text(1, AGENT_QUERY_MAX_CHARS),
  context: text(0, AGENT_CONTEXT_MAX_CHARS).optional(),
  fragments: z.array(agentContextFragmentSchema).max(AGENT_FRAGMENTS_MAX_COUNT).optional(),
  /** Oldest first. */
  history: z.array(agentHistoryTurnSchema).max(AGENT_HISTORY_MAX_TURNS).optional(),
  // The service offers its search tool only to a question that has both of these.
  scope: z.enum(['whole-base', 'project', 'meeting']).optional(),
  toolCalling: z.object({ round: z.int().min(0).max(AGENT_MAX_TOOL_ROUNDS) }).optional(),
  ...agentBase,
})
export type AgentQueryRequest = z.output<typeof agentQuerySchema>

export const agentSummarySchema = z.object({
  mode: z.literal('summary'),
  templateId: id,
  transcript: text(1, AGENT_TRANSCRIPT_MAX_CHARS),
  transcriptionSeconds: z.int().min(0).max(AGENT_TRANSCRIPT_MAX_SECONDS),
  notes: summaryNotesSchema.optional(),
  ...agentBase,
})
export type AgentSummaryRequest = z.output<typeof agentSummarySchema>

export const agentRequestSchema = z.union([agentSummarySchema, agentQuerySchema])
export type AgentRequest = z.output<typeof agentRequestSchema>
