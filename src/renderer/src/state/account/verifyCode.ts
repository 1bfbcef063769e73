import { accountBridge } from '../../kelo.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { sameAccount } from './epoch.ts'

interface VerifyCodeDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  refreshAuth(): Promise<unknown>
}

interface OpenOptions {
  justSent?: boolean
  returnFocus?: HTMLElement | null
}

/** The e-mail code step. Its countdown and wrong answers outlast the dialog, but not the account. */
export function createVerifyCode({ store, kelo, refreshAuth }: VerifyCodeDeps) {
  const closeVerifyEmail = () => store.set({ verifyEmailOpen: false })

  return {
    actions: {
      openVerifyEmail({ justSent = false, returnFocus = null }: OpenOptions = {}): void {
        store.set({
          verifyEmailOpen: 'modal',
          verifyEmailJustSent: justSent,
          verifyEmailReturnFocus: returnFocus,
          accountOpen: false,
        })
      },

      closeVerifyEmail,

      async verifyEmailCode(code: string): Promise<void> {
        const isSameAccount = sameAccount(store)
        await accountBridge().verifyEmailCode(code)
        if (!isSameAccount()) return
        closeVerifyEmail()
        await refreshAuth().catch(logFailure('refreshMe'))
      },

      resendVerificationEmail: kelo.resendVerificationEmail,

      /** A new code voids the old one, and the answers spent on it. */
      markCodeSent: () => store.set({ codeSentAt: Date.now(), wrongCodeAnswers: 0 }),
      /** The service refused to mail a code so soon after the last. */
      startResendCooldown: () => store.set({ codeSentAt: Date.now() }),
      recordWrongCodeAnswer: () =>
        store.set(({ wrongCodeAnswers }) => ({ wrongCodeAnswers: wrongCodeAnswers + 1 })),
    },
  }
}
