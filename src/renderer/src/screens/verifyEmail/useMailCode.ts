import type { ResendVerificationKind } from '@kelo/shared-types'
import { atLeast } from '../../lib/busy.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { sameAccount } from '../../state/account/epoch.ts'
import { useAppActions, useGetAppState } from '../../state/useApp.ts'
import { isThrottled } from './verifyError.ts'

/** "stale": the answer belongs to an account that has left. */
type Mailing = { outcome: 'sent' | 'stale' } | { outcome: 'throttled' | 'failed'; error: unknown }

/** Has the service mail a new code, and starts the countdown to the next. It never rejects. */
export function useMailCode() {
  const { resendVerificationEmail, markCodeSent, startResendCooldown } = useAppActions()
  const get = useGetAppState()

  return async (email: string, kind: ResendVerificationKind): Promise<Mailing> => {
    const isSameAccount = sameAccount({ get })
    try {
      await atLeast(resendVerificationEmail(email, kind))
      if (!isSameAccount()) return { outcome: 'stale' }
      markCodeSent()
      return { outcome: 'sent' }
    } catch (error) {
      logFailure('resendVerificationEmail')(error)
      if (!isSameAccount()) return { outcome: 'stale' }
      if (!isThrottled(error)) return { outcome: 'failed', error }
      startResendCooldown()
      return { outcome: 'throttled', error }
    }
  }
}
