import { useState } from 'react'
import { failureKind } from '../../lib/errors/network.ts'
import { useAppActions, useGetAppState } from '../../state/useApp.ts'
import { useMailCode } from './useMailCode.ts'

type ConfirmEmailError = 'rateLimited' | 'offline' | 'generic'

/** For a control that mails a new code and then opens the dialog. Disable it while `busy`. */
export function useConfirmEmail() {
  const { openVerifyEmail } = useAppActions()
  const getState = useGetAppState()
  const mailCode = useMailCode()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<ConfirmEmailError | null>(null)

  async function confirm(): Promise<void> {
    const { auth } = getState()
    if (!auth) return
    setBusy(true)
    setError(null)
    const mailing = await mailCode(auth.email, 'confirm')
    setBusy(false)

    if (mailing.outcome === 'sent') openVerifyEmail({ justSent: true })
    if (mailing.outcome === 'throttled') {
      // A code went out a moment ago, and that one will do.
      setError('rateLimited')
      openVerifyEmail()
    }
    if (mailing.outcome === 'failed') {
      setError(failureKind(mailing.error) === 'offline' ? 'offline' : 'generic')
    }
  }

  return { confirm, busy, error }
}
