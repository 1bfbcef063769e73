import { accountBridge } from '../../kelo.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import type { Account } from './account.ts'
import { sameAccount } from './epoch.ts'

interface VerifyCodeDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  account: Pick<Account, 'actions' | 'changeRecord'>
}

/** The e-mail code step. Its countdown and wrong answers outlast the dialog, but not the account. */
export function createVerifyCode({ store, kelo, account }: VerifyCodeDeps) {
  const closeVerifyEmail = () => store.set({ verifyEmailOpen: false })

  return {
    actions: {
      openVerifyEmail({ justSent = false } = {}): void {
        store.set({ verifyEmailOpen: 'modal', verifyEmailJustSent: justSent, accountOpen: false })
      },

      closeVerifyEmail,

      async verifyEmailCode(code: string): Promise<void> {
        const isSameAccount = sameAccount(store)
        await account.changeRecord(accountBridge().verifyEmailCode(code), (auth) => ({
          ...auth,
          emailVerified: true,
        }))
        if (!isSameAccount()) return
        closeVerifyEmail()
        await account.actions.refreshAuth().catch(logFailure('refreshMe'))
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
