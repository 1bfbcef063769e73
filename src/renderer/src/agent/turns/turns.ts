import type { ListedMeeting } from '@kelo/shared-types'
import type { AppendAgentMessageRequest } from '@kelo/validation'
import type { IsCurrent } from '../../../../shared/generation.ts'
import type { AgentContextScope } from '../context/scope.ts'
import type { AgentDeps } from '../store/agentDeps.ts'
import { type ChatMessage, type MeetingRef, newEntry } from '../store/agentState.ts'
import type { ToolLoopRoundState } from './roundState.ts'

/** Fixed as it is sent: later changes to the composer or the meetings do not reach it. */
export interface Question {
  query: string
  attached: ListedMeeting[]
  attachedMeetings: MeetingRef[]
}

/** Stores an answered turn in the background. It never rejects. */
export type SaveTurn = (turn: Omit<AppendAgentMessageRequest, 'conversationId'>) => Promise<void>

export interface Streaming {
  phase: 'streaming'
  requestId: string
  round: ToolLoopRoundState
  deltas: string[]
  save: SaveTurn
}

export type TurnState =
  /** The consent is being checked, asked for or recorded. */
  | { phase: 'consent' }
  /** The context of the next round is being put together on this device. */
  | { phase: 'searching'; scope: AgentContextScope }
  | Streaming
  | { phase: 'ended' }

/** One question, from sending until it is answered, stopped or failed, over all its rounds. */
export interface Turn {
  readonly id: string
  readonly question: Question
  state: TurnState
}

export type Turns = ReturnType<typeof createTurns>

/** The turns that have not ended, each in step with its entry of the thread. */
export function createTurns({ store }: Pick<AgentDeps, 'store'>) {
  const open = new Map<string, Turn>()
  const streams = new Map<string, { turn: Turn; stream: Streaming }>()

  /**
   * The check that this gives holds until the turn's next change of state. Every step asks it after
   * waiting, which is all that keeps a stopped turn from sending, and from being given an outcome.
   */
  function enter(turn: Turn, state: TurnState): IsCurrent {
    if (turn.state.phase === 'streaming') streams.delete(turn.state.requestId)
    turn.state = state
    if (state.phase === 'streaming') streams.set(state.requestId, { turn, stream: state })
    if (state.phase === 'ended') open.delete(turn.id)
    if (store.get().parkedTurnId === turn.id) store.set({ parkedTurnId: null })
    return () => turn.state === state
  }

  function changeEntry(turn: Turn, change: (entry: ChatMessage) => Partial<ChatMessage>): void {
    store.set(({ thread }) => ({
      thread: thread.map((entry) =>
        entry.turnId === turn.id ? { ...entry, ...change(entry) } : entry,
      ),
    }))
  }

  function end(turn: Turn, outcome: Partial<ChatMessage> = {}): void {
    enter(turn, { phase: 'ended' })
    changeEntry(turn, () => ({ pending: false, searching: false, ...outcome }))
  }

  function pending(): Turn | undefined {
    const entry = store.get().thread.find((entry) => entry.pending)
    return entry && open.get(entry.turnId)
  }

  return {
    enter,
    changeEntry,
    end,
    /** The turn of the thread's pending entry. */
    pending,
    /** Also those whose thread has been replaced meanwhile. */
    all: () => [...open.values()],
    /** Nothing for a round that has ended or was stopped, so its late pushes find no one. */
    streamOf: (requestId: string) => streams.get(requestId),

    begin(question: Question): Turn {
      const { query: q, attachedMeetings } = question
      const entry = newEntry({ q, attachedMeetings, pending: true })
      const turn: Turn = { id: entry.turnId, question, state: { phase: 'consent' } }
      open.set(turn.id, turn)
      store.set(({ thread }) => ({ thread: [...thread, entry] }))
      return turn
    },

    /** Puts a turn behind the consent dialog, unless its entry is no longer on screen. */
    park(turn: Turn): void {
      if (pending() === turn) {
        enter(turn, { phase: 'consent' })
        changeEntry(turn, () => ({ a: '', searching: false }))
        store.set({ parkedTurnId: turn.id })
      } else {
        end(turn)
      }
    },

    /** A question that is still at the gate would be asked and stored in the thread that follows. */
    discardPendingConsent(): void {
      const turn = pending()
      if (turn?.state.phase === 'consent') end(turn)
    },
  }
}
