/*
 * Stands between a new question and the first round. `ask` begins a turn and checks the consent; a
 * turn without it is parked until the dialog is confirmed, which records the consent and passes
 * the same turn through again, or cancelled, which ends it.
 */
import { agentErrorMessage } from '../../lib/errors/agentErrorMessage.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { AgentDeps } from '../store/agentDeps.ts'
import { CONSENT_REQUIRED } from './failures.ts'
import { type Setting, settingOf } from './prepare.ts'
import type { Question, Turn, Turns } from './turns.ts'

interface GateDeps extends AgentDeps {
  turns: Turns
  runAsk(turn: Turn, setting: Setting): Promise<void>
}

/** The only way to `runAsk`: no question leaves before its account has agreed to that. */
export function createConsentGate({ store, app, actions, turns, runAsk }: GateDeps) {
  async function pass(turn: Turn, operation: string, hasConsent: () => Promise<boolean>) {
    const isCurrent = turns.enter(turn, { phase: 'consent' })
    // What the user opens while this waits must not go out in its place.
    const setting = settingOf(app.get(), store.get())
    try {
      const granted = await hasConsent()
      // The thread may have been replaced during the wait, and then the turn is neither sent nor
      // parked.
      if (!isCurrent()) return
      if (granted) void runAsk(turn, setting)
      else turns.park(turn)
    } catch (error) {
      logFailure(operation)(error)
      if (isCurrent()) turns.end(turn, { error: agentErrorMessage(error) })
    }
  }

  // Resolves only once the consent is written; a failed write throws, and `pass` ends the turn.
  async function recordConsent(): Promise<true> {
    await actions.setCloudConsent()
    return true
  }

  // A turn can be pending without being parked, and the dialog's buttons must not touch such a
  // turn.
  const parked = () => (store.get().parkedTurnId === null ? undefined : turns.pending())

  return {
    ask: (question: Question) =>
      pass(turns.begin(question), 'checkCloudConsent', actions.checkCloudConsent),

    actions: {
      confirmConsent(): void {
        const turn = parked()
        if (turn) void pass(turn, 'setCloudConsent', recordConsent)
      },

      cancelConsent(): void {
        const turn = parked()
        if (turn) turns.end(turn, { error: agentErrorMessage(new Error(CONSENT_REQUIRED)) })
      },
    },
  }
}
