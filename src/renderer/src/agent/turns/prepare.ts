/*
 * Turns a question and the screen it was asked from into the first request round of a turn.
 * settingOf takes a snapshot of the app and agent state, and prepareFirstRound loads transcripts,
 * divides the character budget and gathers context against that snapshot. The order follows the
 * data: the attached text must exist before the budget can be worked out, and the budget before
 * the context is assembled. The result is handed back rather than stored, so a caller can drop it
 * when the turn has ended meanwhile.
 */
import type { ListedMeeting, ModelDescriptor } from '@kelo/shared-types'
import type { AgentHistoryTurn } from '@kelo/validation'
import { DEFAULT_PROJECT_NAME } from '../../../../shared/meetings/projects.ts'
import type { State } from '../../state/appStore.ts'
import type { AppActions } from '../../state/createApp.ts'
import { assembleAgentContext } from '../context/assemble.ts'
import { computeFragmentCharBudget, contextCeiling } from '../context/budget.ts'
import { historyLength, truncateHistoryForBudget } from '../context/history.ts'
import { type AgentContextScope, deriveAgentScope, type SearchMeetings } from '../context/scope.ts'
import { buildAttachedFilesContext, fullTextOf, toAttachment } from '../context/transcript.ts'
import { type AgentState, contextMeetingOf } from '../store/agentState.ts'
import { firstCitations, type ToolLoopRoundState } from './roundState.ts'
import type { Question } from './turns.ts'

/** Small enough for any model, for when the service lists none. */
const UNKNOWN_MODEL_CHAR_BUDGET = 6000

/** What stood on screen when a question was sent, or its consent confirmed. */
export interface Setting {
  scope: AgentContextScope
  /** What the scope's text is taken from. */
  openMeeting: ListedMeeting | undefined
  earlier: AgentHistoryTurn[]
  chosenModelId: string | undefined
}

export function settingOf(app: State, agent: AgentState): Setting {
  const openMeeting = agent.usesOpenMeeting ? contextMeetingOf(app) : undefined
  const pinned = openMeeting && {
    id: openMeeting.id,
    project: openMeeting.project || DEFAULT_PROJECT_NAME,
  }
  // The filter keeps a stopped turn, which is neither pending nor failed, with whatever answer had
  // arrived by then. An entry that is still pending drops out.
  return {
    openMeeting,
    scope: deriveAgentScope(pinned, app.projectNames, app.projectFilter),
    earlier: agent.thread
      .filter(({ pending, error, demo }) => !pending && !error && !demo)
      .map(({ q, a }) => ({ q, a })),
    chosenModelId: agent.selectedModelId ?? undefined,
  }
}

/** Shares the model's window out between the history and the retrieved text. */
function shareWindow(
  question: Question,
  { scope, earlier }: Setting,
  attachedFileChars: number,
  model?: ModelDescriptor,
) {
  // With no model there is no window to divide, so earlier turns are left out and the retrieved
  // text gets 6000 characters, or less when the ceiling beside the attachments is lower: a ceiling
  // of 4000 gives 4000.
  if (!model) {
    const budget = Math.min(UNKNOWN_MODEL_CHAR_BUDGET, contextCeiling(attachedFileChars))
    return { history: [], truncated: false, budget }
  }
  const { contextWindow, maxOutputTokens } = model
  const questionChars = question.query.length
  const fixed = { contextWindow, maxOutputTokens, questionChars, scopeKind: scope.kind }
  // History is cut first and measured after the cut, because the fragment budget depends on the
  // characters that really remain in it.
  const { history, truncated } = truncateHistoryForBudget(earlier, fixed)
  const historyChars = historyLength(history)
  const budget = computeFragmentCharBudget({ ...fixed, historyChars, attachedFileChars })
  return { history, truncated, budget }
}

interface Sources extends Pick<AppActions, 'withTranscript'> {
  models: ModelDescriptor[]
  searchMeetings: SearchMeetings
}

export async function prepareFirstRound(
  question: Question,
  setting: Setting,
  { models, searchMeetings, withTranscript }: Sources,
): Promise<{ round: ToolLoopRoundState; historyTruncated: boolean }> {
  const { query, attached } = question
  const { openMeeting, chosenModelId } = setting
  const fullText = openMeeting && fullTextOf(await withTranscript(openMeeting))
  // An absent or empty text is falsy and adds no fullText key. Spreading makes a new object, so
  // the scope in the setting stays as captured.
  const scope = { ...setting.scope, ...(fullText && { fullText }) }
  // One transcript that fails to load rejects the whole preparation, and the caller fails the
  // turn.
  const attachments = await Promise.all(attached.map(withTranscript))
  const attachedContext = buildAttachedFilesContext(attachments.map(toAttachment))
  // The service lists its default first.
  const model = models.find(({ id }) => id === chosenModelId) ?? models[0]
  const { history, truncated, budget } = shareWindow(
    question,
    setting,
    attachedContext.length,
    model,
  )

  const found = await assembleAgentContext(query, {
    scope,
    searchMeetings,
    fragmentCharBudget: budget,
    ceiling: contextCeiling(attachedContext.length),
  })

  const round: ToolLoopRoundState = {
    query,
    scope,
    history,
    attachedContext,
    fragmentCharBudget: budget,
    model: chosenModelId,
    sentModelId: model?.id ?? chosenModelId,
    roundIndex: 0,
    context: found.context,
    fragments: found.fragments,
    previousHits: found.hits ?? [],
    localCitations: firstCitations(scope, found),
  }
  return { round, historyTruncated: truncated }
}
