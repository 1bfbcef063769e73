import type { MeetingKind } from './meeting.ts'

export const AGENT_MAX_TOOL_ROUNDS = 3
export const AGENT_MAX_TOOL_CALLS_PER_ROUND = 3
export const SEARCH_TOOL_NAME = 'search_meetings'

/** Converts the agent's context budget from tokens to characters. */
export const CHARS_PER_TOKEN_CYRILLIC = 2.5
export const FRAGMENT_BLOCK_TERMINATOR = '\n---'
export const FRAGMENT_BLOCK_JOIN = '\n'

/** A reference from an answer to a place in a meeting. */
export interface AgentCitation {
  meetingId: string
  title: string
  tc: string
  kind?: MeetingKind
}
