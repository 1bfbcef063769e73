import { CHARS_PER_TOKEN_CYRILLIC, FRAGMENT_BLOCK_JOIN } from '@kelo/shared-types'
import { AGENT_CONTEXT_MAX_CHARS } from '@kelo/validation'
import type { ScopeKind } from './scope.ts'

// The service measures its whole prompt against the model's window and refuses one that does not
// fit. Reserving too much costs a little context; too little costs the question.
const MEETING_SYSTEM_PROMPT_CHARS = 1400
const MULTI_MEETING_SYSTEM_PROMPT_CHARS = 3000
const TOOL_SCHEMA_RESERVE_CHARS = 1500
const SAFETY_MARGIN_TOKENS = 256

const SYSTEM_PROMPT_CHARS_BY_SCOPE: Record<ScopeKind, number> = {
  meeting: MEETING_SYSTEM_PROMPT_CHARS,
  project: MULTI_MEETING_SYSTEM_PROMPT_CHARS,
  'whole-base': MULTI_MEETING_SYSTEM_PROMPT_CHARS,
}

/** Beyond one meeting the service adds the description of its search tool to the prompt. */
function systemPromptCharsFor(kind: ScopeKind): number {
  return SYSTEM_PROMPT_CHARS_BY_SCOPE[kind] + (kind === 'meeting' ? 0 : TOOL_SCHEMA_RESERVE_CHARS)
}

export interface FragmentCharBudgetInput {
  contextWindow: number
  maxOutputTokens: number
  historyChars: number
  questionChars: number
  attachedFileChars?: number
  scopeKind?: ScopeKind
}

/** What the attachments leave of the request's limit on its context. */
export function contextCeiling(attachedFileChars: number): number {
  const join = attachedFileChars > 0 ? FRAGMENT_BLOCK_JOIN.length : 0
  return Math.max(0, AGENT_CONTEXT_MAX_CHARS - attachedFileChars - join)
}

/** How many characters of retrieved text a question may carry. */
export function computeFragmentCharBudget(input: FragmentCharBudgetInput): number {
  const { historyChars, questionChars, attachedFileChars = 0, scopeKind = 'whole-base' } = input
  const texts = [systemPromptCharsFor(scopeKind), historyChars, questionChars, attachedFileChars]
  const reserved = texts.reduce(
    (tokens, chars) => tokens + Math.ceil(chars / CHARS_PER_TOKEN_CYRILLIC),
    input.maxOutputTokens + SAFETY_MARGIN_TOKENS,
  )
  const available = Math.max(0, input.contextWindow - reserved) * CHARS_PER_TOKEN_CYRILLIC
  return Math.min(available, contextCeiling(attachedFileChars))
}
