import { createListeners } from '../../../../../shared/listeners.ts'
import { i18n } from '../../../i18n/i18n.ts'
import { type AgentErrorInfo, agentErrorMessage } from '../../../lib/errors/agentErrorMessage.ts'
import { summaryFailureResult } from '../../../lib/errors/analyticsCodes.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { extractErrorCode } from '../../../lib/errors/refusalCode.ts'
import type { AppActions } from '../../../state/createApp.ts'

export interface SummaryOrder {
  meetingId: string
  templateId: string
  /** Undefined where there were no notes to include. */
  includeNotes?: boolean
}

interface Busy {
  name: 'busy'
  order: SummaryOrder
  requestId: string
}

export type GenerationPhase =
  | { name: 'idle'; order?: undefined }
  | Busy
  | { name: 'consent'; order: SummaryOrder }
  | { name: 'failed'; order: SummaryOrder; error: AgentErrorInfo; notesHint?: boolean }

type AppCalls =
  | 'checkCloudConsent'
  | 'setCloudConsent'
  | 'generateSummary'
  | 'cancelAgentStream'
  | 'refreshAuth'
  | 'track'

interface GenerationDeps extends Pick<AppActions, AppCalls> {
  /** A new summary is stored, whether or not anybody still waits for it. */
  onGenerated(meetingId: string): void
}

const IDLE: GenerationPhase = { name: 'idle' }

const genericFailure = (order: SummaryOrder): GenerationPhase => ({
  name: 'failed',
  order,
  error: { text: () => i18n.t('meetingDetail:genericGenerateError') },
})

/**
 * Takes the summary of one meeting from the press of a button, through the consent, to the answer,
 * wherever the user is meanwhile.
 */
export function createSummaryGeneration(deps: GenerationDeps) {
  const changes = createListeners()
  let phase: GenerationPhase = IDLE
  /** What was chosen since the order was given. */
  let chosen: Partial<SummaryOrder> = {}

  function enter(next: GenerationPhase) {
    phase = next
    changes.emit()
  }

  function phaseAfterFailure(error: unknown, order: SummaryOrder): GenerationPhase {
    const code = extractErrorCode(error)
    if (code === 'consent_required') return { name: 'consent', order }

    const result = summaryFailureResult(error)
    deps.track('summary_generated', { result, with_notes: order.includeNotes ?? false })
    if (code === 'pdn_consent_outdated') {
      // The account read anew is what brings up the notice with the updated terms.
      deps.refreshAuth().catch(logFailure('refreshAuth after pdn_consent_outdated'))
    }
    if (!code) return genericFailure(order)
    const notesHint = code === 'transcript_exceeds_model' && order.includeNotes
    return { name: 'failed', order, error: agentErrorMessage(error), notesHint }
  }

  async function request(order: SummaryOrder, busy: Busy) {
    const { meetingId, templateId, includeNotes = false } = order
    try {
      await deps.generateSummary(meetingId, templateId, busy.requestId, includeNotes)
      deps.onGenerated(meetingId)
      if (phase === busy) enter(IDLE)
    } catch (error) {
      if (phase === busy) enter(phaseAfterFailure(error, order))
    }
  }

  /** Nothing is sent unless `consented` answers yes before the user cancels. */
  async function requestIf(step: AppCalls, consented: Promise<boolean>, order: SummaryOrder) {
    const busy: Busy = { name: 'busy', order, requestId: crypto.randomUUID() }
    enter(busy)
    try {
      const granted = await consented
      if (phase !== busy) return
      if (granted) await request(order, busy)
      else enter({ name: 'consent', order })
    } catch (error) {
      logFailure(step)(error)
      if (phase === busy) enter(genericFailure(order))
    }
  }

  return {
    subscribe: changes.add,
    get: () => phase,
    /** Closes the consent dialog or the error. */
    dismiss: () => enter(IDLE),

    visit() {
      // Since the last visit, a spent balance may have been filled again.
      if (phase.name === 'failed') enter({ ...phase, error: { text: phase.error.text } })
    },

    /** Another try asks for the same again, but for what was chosen since, also on a later visit. */
    nextOrder: () => phase.order && { ...phase.order, ...chosen },
    choose(choice: Partial<SummaryOrder>) {
      chosen = { ...chosen, ...choice }
    },

    leave() {
      // Whoever leaves the question open has declined.
      if (phase.name === 'consent') enter(IDLE)
    },

    start(order: SummaryOrder) {
      chosen = {}
      return requestIf('checkCloudConsent', deps.checkCloudConsent(), order)
    },

    async confirmConsent() {
      if (phase.name !== 'consent') return
      const recorded = deps.setCloudConsent().then(() => true)
      await requestIf('setCloudConsent', recorded, { ...phase.order, ...chosen })
    },

    cancel() {
      if (phase.name !== 'busy') return
      deps.cancelAgentStream(phase.requestId).catch(logFailure('cancelAgentStream'))
      enter(IDLE)
    },
  }
}
