import { agentErrorMessage } from '../../lib/errors/agentErrorMessage.ts'
import { agentErrorCode } from '../../lib/errors/analyticsCodes.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { extractErrorCode } from '../../lib/errors/refusalCode.ts'
import type { AgentDeps } from '../store/agentDeps.ts'
import type { ModelChoice } from '../store/modelChoice.ts'
import type { Turn, Turns } from './turns.ts'

export const CONSENT_REQUIRED = 'consent_required'

interface FailureDeps extends Pick<AgentDeps, 'actions'> {
  turns: Pick<Turns, 'end' | 'park'>
  modelChoice: Pick<ModelChoice, 'resetRetiredModel'>
}

export type Failures = ReturnType<typeof createFailures>

/** What becomes of a turn that gets no answer. Nothing is ever sent again without the user. */
export function createFailures({ actions, turns, modelChoice }: FailureDeps) {
  function report(failure: unknown): void {
    actions.track('agent_query_failed', { error_code: agentErrorCode(failure) })
  }

  function settle(turn: Turn, failure: unknown): void {
    const code = extractErrorCode(failure)
    if (code === 'model_not_allowed') modelChoice.resetRetiredModel()
    // The fresh account record brings up the notice in which the new terms are accepted.
    if (code === 'pdn_consent_outdated') {
      actions.refreshAuth().catch(logFailure('refreshAuth after pdn_consent_outdated'))
    }
    if (code === CONSENT_REQUIRED) turns.park(turn)
    else turns.end(turn, { error: agentErrorMessage(failure) })
  }

  return {
    /** A round could not be started, or broke the protocol. */
    failTurn(turn: Turn, failure: unknown): void {
      report(failure)
      settle(turn, failure)
    },

    /** A round was turned down. To be asked for consent is not counted as a failure. */
    refuseTurn(turn: Turn, failure: Error): void {
      if (extractErrorCode(failure) !== CONSENT_REQUIRED) report(failure)
      settle(turn, failure)
    },
  }
}
