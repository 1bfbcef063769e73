import { createListeners } from '../../shared/listeners.ts'
import { isDataAtRisk, quitGuardDecision } from '../quit/decisions.ts'
import { createDiscardQuestion, type DiscardQuestionDeps } from '../quit/discardQuestion.ts'
import type { Cancellable, Lifecycle } from '../shell/shell.ts'
import type { Translator } from '../texts/translator.ts'

interface QuitGuardDeps extends DiscardQuestionDeps {
  lifecycle: Pick<Lifecycle, 'quit' | 'onQuitRequested' | 'onSessionEnding'>
  t: Translator['t']
  recordingPhase(): string | undefined
  discardRecording(): void
}

/** Every quit passes here, and none discards a recording unasked. */
export function installQuitGuard(deps: QuitGuardDeps) {
  const { lifecycle, t } = deps
  const question = createDiscardQuestion(deps)
  const quitAllowed = createListeners<[{ updateQuitApproved: boolean }]>()
  let isQuitting = false
  // The page's "idle" may not have arrived when the confirmed quit comes round again.
  let quitDiscardConfirmed = false
  // Apart from the above, because it is taken back when an install comes to nothing.
  let updateQuitApproved = false

  async function askToDiscard(): Promise<void> {
    const answer = await question.ask({
      message: t('quitConfirmMessage'),
      detail: t('quitConfirmDetail'),
      cancelLabel: t('quitCancelButton'),
      confirmLabel: t('quitConfirmButton'),
    })
    if (answer === 'keep') return
    if (answer === 'discard') {
      quitDiscardConfirmed = true
      deps.discardRecording()
    }
    // An outdated answer comes back here, to ask about the newer recording.
    lifecycle.quit()
  }

  /** Cancels the event and asks the user, unless nothing would be lost unasked. */
  function mayGoAhead(event: Cancellable): boolean {
    const atRisk = isDataAtRisk(deps.recordingPhase())
    if (quitGuardDecision(atRisk, quitDiscardConfirmed, updateQuitApproved) === 'quit') return true
    event.preventDefault()
    if (!question.bringForward()) {
      askToDiscard().catch((error) => console.error('Kelo: quit-confirmation dialog failed', error))
    }
    return false
  }

  lifecycle.onQuitRequested((event) => {
    isQuitting = mayGoAhead(event)
    if (isQuitting) quitAllowed.emit({ updateQuitApproved })
  })
  // No quit begins here, since another program may still call the log-off off.
  lifecycle.onSessionEnding(mayGoAhead)

  return {
    isQuitting: () => isQuitting,
    /** Called for every quit that goes ahead. A listener must not hold it up. */
    onQuitAllowed: quitAllowed.add,

    /** An install closes the windows first and asks for the quit afterwards. */
    setUpdateQuitApproved(approved: boolean): void {
      updateQuitApproved = approved
      isQuitting = approved
    },
  }
}

export type QuitGuard = ReturnType<typeof installQuitGuard>
