import type { ListedMeeting, StoredAgentCitation } from '@kelo/shared-types'
import type { AgentBudgetNote } from '@kelo/validation'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import type { AgentErrorInfo } from '../../lib/errors/agentErrorMessage.ts'
import { createStore, type Store } from '../../lib/store.ts'
import type { State } from '../../state/appStore.ts'
import { findMeeting } from '../../state/meetings/meetingList.ts'

export interface MeetingRef {
  id: string
  name: string
}

/** One question of the thread. Once it is not pending, it is answered, stopped or failed. */
export interface ChatMessage {
  turnId: string
  q: string
  /** As received. The view may still be revealing it. */
  a: string
  pending: boolean
  citations: StoredAgentCitation[]
  error: AgentErrorInfo | null
  createdAt: number
  attachedMeetings: MeetingRef[]
  /** From the service's request for more searches until the next round brings text. */
  searching?: boolean
  stopped?: boolean
  budgetNote?: AgentBudgetNote
  /** A prepared answer, which is neither sent, stored nor part of any history. */
  demo?: boolean
}

export interface AgentState {
  thread: ChatMessage[]
  /** Null until the thread's first answer has been stored. */
  activeConversationId: string | null
  historyTruncatedHint: boolean
  /** The turn that waits behind the consent dialog. */
  parkedTurnId: string | null

  /** Null leaves the choice to the service. */
  selectedModelId: string | null

  draft: string
  /** Each as it was when it was attached. */
  attachedMeetings: ListedMeeting[]
  /** Whether an open meeting is what the next question is about. */
  usesOpenMeeting: boolean
}

export type AgentStore = Store<AgentState>

export function createAgentStore(): AgentStore {
  return createStore<AgentState>({
    thread: [],
    activeConversationId: null,
    historyTruncatedHint: false,
    parkedTurnId: null,
    selectedModelId: null,
    draft: '',
    attachedMeetings: [],
    usesOpenMeeting: true,
  })
}

export function newEntry(fields: Pick<ChatMessage, 'q'> & Partial<ChatMessage>): ChatMessage {
  return {
    turnId: crypto.randomUUID(),
    a: '',
    pending: false,
    citations: [],
    error: null,
    createdAt: Date.now(),
    attachedMeetings: [],
    ...fields,
  }
}

export function hasPending({ thread }: AgentState): boolean {
  return thread.some(({ pending }) => pending)
}

/** The meeting on screen. */
export function contextMeetingOf(app: State): ListedMeeting | undefined {
  return app.route === 'meeting' ? findMeeting(app, app.selectedMeetingId) : undefined
}

/** During the first steps the demo meeting answers its prepared questions, and no others. */
export function isOnDemo(app: State): boolean {
  return !app.checklistClosed && contextMeetingOf(app)?.id === DEMO_MEETING_ID
}
