/*
 * Fits the earlier turns of a conversation into a question's request. The newest turns are kept
 * and shortened first; then the oldest go, one by one, until computeFragmentCharBudget leaves
 * enough room for retrieved text.
 */
import {
  AGENT_HISTORY_ANSWER_MAX_CHARS,
  AGENT_HISTORY_MAX_TURNS,
  AGENT_QUERY_MAX_CHARS,
  type AgentHistoryTurn,
  cutText,
} from '@kelo/validation'
import { TRUNCATION_MARKER, truncate } from './blocks.ts'
import { computeFragmentCharBudget, type FragmentCharBudgetInput } from './budget.ts'

/** With less room than this for retrieved text, the history gives way. */
const MIN_FRAGMENT_BUDGET = 500
/**
 * Leaves room for the marker, so that a cut answer stays within the limit with it.
 */
const MAX_ANSWER_CHARS = AGENT_HISTORY_ANSWER_MAX_CHARS - TRUNCATION_MARKER.length

type TruncateHistoryInput = Omit<FragmentCharBudgetInput, 'historyChars' | 'attachedFileChars'>

export function historyLength(history: AgentHistoryTurn[]): number {
  return history.reduce((chars, { q, a }) => chars + q.length + a.length, 0)
}

function shorten(turn: AgentHistoryTurn): AgentHistoryTurn {
  const q = cutText(turn.q, AGENT_QUERY_MAX_CHARS)
  const a = turn.a.length > MAX_ANSWER_CHARS ? truncate(turn.a, MAX_ANSWER_CHARS) : turn.a
  // An uncut turn must stay the same object, because the comparison for `truncated` is by
  // identity.
  return q === turn.q && a === turn.a ? turn : { q, a }
}

/** Keeps the newest turns, and cuts long ones before it drops any to make room. */
export function truncateHistoryForBudget(turns: AgentHistoryTurn[], input: TruncateHistoryInput) {
  const history = turns.slice(-AGENT_HISTORY_MAX_TURNS).map(shorten)
  const room = () => computeFragmentCharBudget({ ...input, historyChars: historyLength(history) })
  // May end with no history and still too little room.
  while (history.length > 0 && room() < MIN_FRAGMENT_BUDGET) history.shift()

  // Dropping a turn shifts the rest, so positions no longer match and the loss shows.
  return { history, truncated: turns.some((turn, at) => turn !== history[at]) }
}
