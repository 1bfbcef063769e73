import {
  AGENT_MAX_TOOL_CALLS_PER_ROUND,
  type AgentCitation,
  SEARCH_TOOL_NAME,
} from '@kelo/shared-types'
import { z } from 'zod'
import { meetingKind } from '../fields.ts'
import { AGENT_ANSWER_MAX_CHARS, SEARCH_QUERY_MAX } from '../limits.ts'
import { text, trimmedText } from '../text.ts'

export const searchToolArgsSchema = z.object({ query: trimmedText(1, SEARCH_QUERY_MAX) })

export const agentToolCallSchema = z.object({
  id: text(1, 200),
  name: z.literal(SEARCH_TOOL_NAME),
  args: searchToolArgsSchema,
})
export type AgentToolCall = z.output<typeof agentToolCallSchema>

/** How the remaining budget constrained an answer. These are not errors: the answer stands. */
export const AGENT_BUDGET_NOTES = [
  'shortened',
  'cutoff',
  'context_trimmed',
  'context_trimmed_shortened',
  'context_trimmed_cutoff',
] as const
export type AgentBudgetNote = (typeof AGENT_BUDGET_NOTES)[number]

export const agentStreamCitationSchema = z.object({
  meetingId: z.string(),
  title: z.string(),
  tc: z.string(),
  kind: z.string().optional(),
})

export function isKnownKindCitation(
  citation: z.output<typeof agentStreamCitationSchema>,
): citation is AgentCitation {
  return citation.kind === undefined || meetingKind.safeParse(citation.kind).success
}

export const agentAnswerTextSchema = text(0, AGENT_ANSWER_MAX_CHARS)

/** An object with none of these keys is a frame of a later protocol, and is skipped unread. */
export const AGENT_STREAM_FRAME_KEYS = [
  'delta',
  'done',
  'toolCalls',
  'toolSearch',
  'error',
] as const

export const agentStreamFrameSchema = z.union([
  z.object({ delta: z.string() }),
  // A newer service may know more kinds of citations and notes; that must not cost the answer.
  z.object({
    done: z.literal(true),
    citation: z
      .array(agentStreamCitationSchema)
      .transform((all) => all.filter(isKnownKindCitation)),
    budgetNote: z.enum(AGENT_BUDGET_NOTES).optional().catch(undefined),
    a: agentAnswerTextSchema.optional(),
  }),
  z.object({ toolCalls: z.array(agentToolCallSchema).max(AGENT_MAX_TOOL_CALLS_PER_ROUND) }),
  // How older services ask for a single search.
  z.object({ toolSearch: searchToolArgsSchema }),
  z.object({ error: z.string() }),
])
export type AgentStreamFrame = z.output<typeof agentStreamFrameSchema>

export interface AgentAnswer {
  kind: 'answer'
  citation: AgentCitation[]
  budgetNote?: AgentBudgetNote
  /** The final text. */
  a?: string
  /** Of a summary: the names that it mentions. */
  mentionedNames?: string[]
  /** Of a summary: the name that it gives to each default speaker name, such as "Спикер 1". */
  speakerNames?: Record<string, string>
}

/** The outcome of one round. */
export type AgentReply =
  AgentAnswer | { kind: 'toolCalls'; calls: AgentToolCall[] } | { kind: 'aborted' }
