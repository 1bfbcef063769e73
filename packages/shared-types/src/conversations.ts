import type { AgentCitation } from './agent.ts'
import { NO_TIMECODE } from './meeting.ts'

export interface AgentConversationSummary {
  id: string
  title: string
  updatedAt: number
}

/** A chat with the agent, as saved on this device. */
export interface AgentConversation {
  id: string
  title: string
  projectId: string | null
  messages: AgentMessage[]
}

/** One question with its answer. */
export interface AgentMessage {
  id: string
  seq: number
  question: string
  answer: string
  citation: StoredAgentCitation[]
  scopeMeetingId: string | null
  attachedMeetings: { id: string; name: string }[]
  createdAt: number
}

/** Early versions saved a citation without its meeting; such a one is shown without a link. */
export interface StoredAgentCitation extends Omit<AgentCitation, 'meetingId'> {
  meetingId: string | null
}

/** Stands in for a saved citation that cannot be read. */
export const UNKNOWN_CITATION_FALLBACK: StoredAgentCitation = {
  title: 'База встреч',
  tc: NO_TIMECODE,
  meetingId: null,
}
