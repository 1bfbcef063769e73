/*
 * Runs the rounds of a turn: prepare context, send a request, then let the pushes that come back
 * finish it, fail it or start a local search and another request. Each step enters a new state
 * through turns.enter, and the check it returns tells a step after a wait whether the turn is
 * still its own. Pushes are matched to a turn by request id, so those of a finished or stopped
 * round are dropped. Whichever way a turn closes, its state and its thread entry change together.
 */
import type {
  AgentStreamChunk,
  AgentStreamDone,
  AgentStreamError,
  AgentStreamPushes,
  AgentStreamToolCalls,
} from '../../../../shared/api/index.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { assembleMergedAgentContext } from '../context/assemble.ts'
import type { AgentDeps } from '../store/agentDeps.ts'
import type { Conversations } from '../store/conversations.ts'
import { answerReceivedParams, modelParam, turnStoppedParams } from './analytics.ts'
import type { Failures } from './failures.ts'
import { prepareFirstRound, type Setting } from './prepare.ts'
import {
  applySearchRoundResult,
  buildRoundRequest,
  planToolSearchRound,
  reconcileFinalAnswer,
  resolveFinalCitations,
  scopeMeetingId,
  type ToolLoopRoundState,
} from './roundState.ts'
import type { SaveTurn, Streaming, Turn, Turns } from './turns.ts'

interface RoundsDeps extends AgentDeps {
  turns: Turns
  conversations: Pick<Conversations, 'bindTurn'>
  failures: Failures
}

/** Carries a turn from the consent gate to its end: a request, its pushes, and maybe a search. */
export function createRounds({ store, actions, turns, conversations, failures }: RoundsDeps) {
  const { searchMeetingsForAgent: searchMeetings, withTranscript } = actions

  async function runAsk(turn: Turn, setting: Setting): Promise<void> {
    actions.markAgentAsked()
    // Bound before the first wait and then handed from round to round, so every round of the turn
    // stores through the same binding.
    const save = conversations.bindTurn()
    const isCurrent = turns.enter(turn, { phase: 'searching', scope: setting.scope })
    try {
      const models = await actions.getCachedModels()
      const sources = { models, searchMeetings, withTranscript }
      const prepared = await prepareFirstRound(turn.question, setting, sources)
      // The turn may have been stopped during the waits above. Going on would overwrite the
      // truncation hint and send a request nobody is waiting for.
      if (!isCurrent()) return
      store.set({ historyTruncatedHint: prepared.historyTruncated })
      // Not awaited, since sendRound handles its own failures; the catch below covers the
      // preparation only.
      void sendRound(turn, prepared.round, save)
    } catch (error) {
      logFailure('askAgentStream')(error)
      if (isCurrent()) failures.failTurn(turn, error)
    }
  }

  async function runToolSearchRound(turn: Turn, { round, save }: Streaming, queries: string[]) {
    const { scope, previousHits, fragmentCharBudget } = round
    // Entering this state unregisters the old request before the first wait, so another push for
    // it finds no turn.
    const isCurrent = turns.enter(turn, { phase: 'searching', scope })
    try {
      const options = { queries, scope, previousHits, fragmentCharBudget, searchMeetings }
      const found = await assembleMergedAgentContext(options)
      if (isCurrent()) void sendRound(turn, applySearchRoundResult(round, found), save)
    } catch (error) {
      logFailure('tool-search round')(error)
      if (isCurrent()) failures.failTurn(turn, error)
    }
  }

  async function sendRound(turn: Turn, round: ToolLoopRoundState, save: SaveTurn): Promise<void> {
    // A round's pushes can overtake the reply to its request, so its id is known beforehand.
    const requestId = crypto.randomUUID()
    // Registered before the request starts, with an empty list of deltas, so early pushes find
    // their turn and text from a former round is not mixed in.
    const isCurrent = turns.enter(turn, { phase: 'streaming', requestId, round, deltas: [], save })
    const isFirst = round.roundIndex === 0
    try {
      await actions.startAgentStream(buildRoundRequest(round, requestId))
      // Counted once the request has been accepted, and for round 0 only: a question with two
      // searches sends three requests but counts as one.
      if (isFirst) actions.track('agent_query_sent', modelParam(round.sentModelId))
    } catch (error) {
      logFailure(isFirst ? 'askAgentStream' : 'tool-search round')(error)
      if (isCurrent()) failures.failTurn(turn, error)
    }
  }

  function onChunk(turn: Turn, stream: Streaming, { delta }: AgentStreamChunk): void {
    // The pieces are kept apart from the entry's text because onDone needs both their joined text,
    // to compare with the final answer, and their number.
    stream.deltas.push(delta)
    turns.changeEntry(turn, ({ a }) => ({ a: a + delta, searching: false }))
  }

  function onToolCalls(turn: Turn, stream: Streaming, { calls }: AgentStreamToolCalls): void {
    // Whatever the model said before it asked for a search is not the answer.
    turns.changeEntry(turn, () => ({ a: '', searching: true }))
    // The service has charged for the round.
    actions.refreshAuth().catch(logFailure('refreshAuth after agent search round'))

    const plan = planToolSearchRound(stream.round)
    const queries = calls.map(({ args }) => args.query)
    // Both conditions matter: a call without queries would only repeat the round, and at the cap
    // or for one meeting no further search is allowed. Everything else fails the turn.
    if (plan === 'search' && queries.length > 0) {
      void runToolSearchRound(turn, stream, queries)
    } else {
      console.error('Kelo: unexpected toolCalls event', plan, turn.id)
      failures.failTurn(turn, new Error('unexpected_tool_calls'))
    }
  }

  function onDone(turn: Turn, { round, deltas, save }: Streaming, done: AgentStreamDone): void {
    // Pieces "  Ответ" and " готов" match a final "Ответ готов" after trimming, and the final text
    // is used. "abc" against "xyz" gives null and fails the turn.
    const answer = reconcileFinalAnswer(deltas.join(''), done.a)
    if (answer === null) {
      console.warn('Kelo: stream_divergence')
      failures.failTurn(turn, new Error('agent_stream_interrupted'))
      return
    }

    const citations = resolveFinalCitations(round, done.citation)
    // The turn ends before the answer is saved, so a slow save does not keep it pending.
    turns.end(turn, { a: answer, citations, budgetNote: done.budgetNote })
    // An empty answer still ends the turn normally, but is neither counted nor stored.
    if (answer !== '') {
      actions.track('agent_answer_received', answerReceivedParams(round, deltas.length > 1))
      void save({
        question: turn.question.query,
        answer,
        citation: citations,
        scopeMeetingId: scopeMeetingId(round),
        attachedMeetings: turn.question.attachedMeetings,
      })
    }
    actions.refreshAuth().catch(logFailure('refreshAuth after agent turn'))
  }

  function onError(turn: Turn, _stream: Streaming, { error }: AgentStreamError): void {
    failures.refuseTurn(turn, new Error(error))
  }

  /** Ends a turn here and now: after a cancel the main process pushes nothing more. */
  function abort(turn: Turn): void {
    // The request id exists only in the streaming state, and ending the turn replaces that state,
    // so the cancel has to come first. A search has nothing to cancel; its result fails the check.
    if (turn.state.phase === 'streaming') {
      actions.cancelAgentStream(turn.state.requestId).catch(logFailure('cancelAgentStream'))
    }
    turns.end(turn, { stopped: true })
  }

  function stop(): void {
    const turn = turns.pending()
    if (!turn) return
    // Read before the abort, which overwrites the phase that the event reports.
    const params = turnStoppedParams(turn.state)
    if (params) actions.track('agent_turn_stopped', params)
    abort(turn)
  }

  function forItsTurn<Push extends { requestId: string }>(
    handle: (turn: Turn, stream: Streaming, push: Push) => void,
  ) {
    return (push: Push) => {
      // Nothing is found once a round has been left, so the handlers can rely on a turn that is
      // still streaming this request.
      const found = turns.streamOf(push.requestId)
      if (found) handle(found.turn, found.stream, push)
    }
  }

  const start = (pushes: AgentStreamPushes | undefined) =>
    teardownOf(
      pushes?.onAgentStreamChunk(forItsTurn(onChunk)),
      pushes?.onAgentStreamToolCalls(forItsTurn(onToolCalls)),
      pushes?.onAgentStreamDone(forItsTurn(onDone)),
      pushes?.onAgentStreamError(forItsTurn(onError)),
      // A turn that outlived the panel would go on in the name of whoever signs in next.
      () => turns.all().forEach(abort),
    )

  return { runAsk, actions: { stop }, start }
}
