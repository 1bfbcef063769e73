import { createGeneration } from '../../../../../shared/generation.ts'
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
  includeNotes: boolean
}

export type GenerationPhase =
  | { name: 'idle' | 'busy' }
  | { name: 'consent'; order: SummaryOrder }
  | { name: 'failed'; error: AgentErrorInfo; notesHint?: boolean }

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

const genericFailure = (): GenerationPhase => ({
  name: 'failed',
  error: { text: () => i18n.t('meetingDetail:genericGenerateError') },
})

/**
 * Takes a summary from the press of a button, through the consent, to the answer. It shows the
 * phase of one meeting; a request outlives a change of meeting, but the steps before it do not.
 */
export function createSummaryGeneration(deps: GenerationDeps) {
  const changes = createListeners()
  const preparations = createGeneration()
  let state: { meetingId: string | null; phase: GenerationPhase } = { meetingId: null, phase: IDLE }
  let inFlight: { id: string; meetingId: string } | null = null

  function enter(meetingId: string | null, phase: GenerationPhase) {
    if (meetingId !== state.meetingId) return
    state = { meetingId, phase }
    changes.emit()
  }

  function phaseAfterFailure(error: unknown, order: SummaryOrder): GenerationPhase {
    const code = extractErrorCode(error)
    if (code === 'consent_required') return { name: 'consent', order }

    const result = summaryFailureResult(error)
    deps.track('summary_generated', { result, with_notes: order.includeNotes })
    if (code === 'pdn_consent_outdated') {
      // The account read anew is what brings up the notice with the updated terms.
      deps.refreshAuth().catch(logFailure('refreshAuth after pdn_consent_outdated'))
    }
    if (!code) return genericFailure()
    const notesHint = code === 'transcript_exceeds_model' && order.includeNotes
    return { name: 'failed', error: agentErrorMessage(error), notesHint }
  }

  async function request(order: SummaryOrder) {
    const { meetingId, templateId, includeNotes } = order
    const mine = { id: crypto.randomUUID(), meetingId }
    inFlight = mine
    enter(meetingId, { name: 'busy' })
    try {
      await deps.generateSummary(meetingId, templateId, mine.id, includeNotes)
      deps.onGenerated(meetingId)
      if (inFlight === mine) enter(meetingId, IDLE)
    } catch (error) {
      if (inFlight === mine) enter(meetingId, phaseAfterFailure(error, order))
    }
    if (inFlight === mine) inFlight = null
  }

  /** Nothing is sent unless `consented` answers yes while the user still waits for it. */
  async function requestIf(step: AppCalls, consented: Promise<boolean>, order: SummaryOrder) {
    const isCurrent = preparations.next()
    try {
      const granted = await consented
      if (!isCurrent()) return
      if (granted) await request(order)
      else enter(order.meetingId, { name: 'consent', order })
    } catch (error) {
      logFailure(step)(error)
      if (isCurrent()) enter(order.meetingId, genericFailure())
    }
  }

  /** Gives up whatever has not been sent yet, and closes the consent dialog or the error. */
  function dismiss() {
    preparations.next()
    enter(state.meetingId, IDLE)
  }

  return {
    subscribe: changes.add,
    phaseOf: (meetingId: string | null) => (meetingId === state.meetingId ? state.phase : IDLE),
    dismiss,

    show(meetingId: string | null) {
      state = { ...state, meetingId }
      dismiss()
    },

    async start(order: SummaryOrder) {
      enter(order.meetingId, { name: 'busy' })
      await requestIf('checkCloudConsent', deps.checkCloudConsent(), order)
    },

    async confirmConsent() {
      const { phase } = state
      if (phase.name !== 'consent') return
      enter(phase.order.meetingId, { name: 'busy' })
      const recorded = deps.setCloudConsent().then(() => true)
      await requestIf('setCloudConsent', recorded, phase.order)
    },

    cancel() {
      dismiss()
      if (inFlight?.meetingId !== state.meetingId) return
      deps.cancelAgentStream(inFlight.id).catch(logFailure('cancelAgentStream'))
      inFlight = null
    },
  }
}
