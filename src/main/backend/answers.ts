// What the page and the store read of the service's answers. Members that it adds pass through.

import {
  AGENT_BUDGET_NOTES,
  agentAnswerTextSchema,
  agentStreamCitationSchema,
  agentToolCallSchema,
  isKnownKindCitation,
} from '@kelo/validation'
import { z } from 'zod'

export const meSchema = z.looseObject({
  email: z.string().min(1),
  emailVerified: z.boolean().default(false),
  name: z.string().nullable().default(null),
  hasCloudConsent: z.boolean().optional(),
  pdnConsentOutdated: z.boolean().default(false),
})

export const templateSchema = z.looseObject({
  id: z.string().min(1),
  name: z.string(),
  desc: z.string().optional(),
  structure: z.string().default(''),
  builtin: z.boolean().default(false),
})

export const modelSchema = z.looseObject({
  id: z.string().min(1),
  label: z.string(),
  contextWindow: z.number(),
  maxOutputTokens: z.number(),
  costMultiplier: z.number(),
})

/** A whole reply. What a newer service cites or notes besides must not cost the answer. */
export const agentReplySchema = z.discriminatedUnion('kind', [
  z.looseObject({
    kind: z.literal('answer'),
    a: agentAnswerTextSchema.optional(),
    citation: z
      .array(agentStreamCitationSchema)
      .default([])
      .transform((all) => all.filter(isKnownKindCitation)),
    budgetNote: z.enum(AGENT_BUDGET_NOTES).optional().catch(undefined),
    mentionedNames: z.array(z.string()).optional().catch(undefined),
    speakerNames: z.record(z.string(), z.string()).optional().catch(undefined),
  }),
  z.looseObject({ kind: z.literal('toolCalls'), calls: z.array(agentToolCallSchema) }),
  z.looseObject({ kind: z.literal('aborted') }),
])
