import { createListeners } from '../../shared/listeners.ts'
import { isDataAtRisk, quitGuardDecision } from '../quit/decisions.ts'
import type { Dialogs, Lifecycle } from '../shell/shell.ts'
import type { Translator } from '../texts/translator.ts'

interface QuitGuardDeps {
  lifecycle: Pick<Lifecycle, 'quit' | 'onQuitRequested'>
  dialogs: Pick<Dialogs, 'confirm'>
  t: Translator['t']
  recordingPhase(): string | undefined
  discardRecording(): void
}

/** Every quit passes here, and none discards a recording unasked. */
export function installQuitGuard(deps: QuitGuardDeps) {
  const { lifecycle, dialogs, t } = deps
  const quitAllowed = createListeners<[{ updateQuitApproved: boolean }]>()
  let isQuitting = false
  // The page's "idle" may not have arrived when the confirmed quit comes round again.
  let quitDiscardConfirmed = false
  // Apart from the above, because it is taken back when an install comes to nothing.
  let updateQuitApproved = false
  let quitDialogOpen = false

  async function askToDiscard(): Promise<void> {
    quitDialogOpen = true
    try {
      quitDiscardConfirmed = await dialogs.confirm({
        message: t('quitConfirmMessage'),
        detail: t('quitConfirmDetail'),
        cancelLabel: t('quitCancelButton'),
        confirmLabel: t('quitConfirmButton'),
      })
    } catch (error) {
      console.error('Kelo: quit-confirmation dialog failed', error)
    } finally {
      quitDialogOpen = false
    }
    if (!quitDiscardConfirmed) return
    deps.discardRecording()
    lifecycle.quit()
  }

  lifecycle.onQuitRequested((event) => {
    const atRisk = isDataAtRisk(deps.recordingPhase())
    isQuitting = quitGuardDecision(atRisk, quitDiscardConfirmed, updateQuitApproved) === 'quit'
    if (isQuitting) return quitAllowed.emit({ updateQuitApproved })
    event.preventDefault()
    if (!quitDialogOpen) void askToDiscard()
  })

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
