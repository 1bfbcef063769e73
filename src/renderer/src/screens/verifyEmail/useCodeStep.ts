/*
 * Drives the checks and resends behind the code boxes. The count of wrong answers lives in the app
 * state and outlasts a closed dialog, while the error, the resent note and the clear key belong to
 * one opening. Checks and resends have separate locks, so one of each may overlap.
 */
import { useRef, useState } from 'react'
import { atLeast } from '../../lib/busy.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { hasHttpStatus } from '../../lib/errors/network.ts'
import { sameAccount } from '../../state/account/epoch.ts'
import { useAppActions, useGetAppState } from '../../state/useApp.ts'
import { useMailCode } from './useMailCode.ts'
import {
  blamesTheCode,
  classifyVerifyError,
  MAX_CODE_ATTEMPTS,
  type VerifyError,
} from './verifyError.ts'

/** Runs one task at a time. Two events of one moment, before any redraw, still start only one. */
function useSingleFlight() {
  // The ref changes at once and serves as the lock; the state changes with the next render and is
  // for display.
  const inFlight = useRef(false)
  const [busy, setBusy] = useState(false)

  async function run(task: () => Promise<void>): Promise<void> {
    if (inFlight.current) return
    inFlight.current = true
    setBusy(true)
    // A task must handle its own failures: a rejection would skip the lines below and leave the
    // lock shut.
    await task()
    inFlight.current = false
    setBusy(false)
  }

  return [busy, run] as const
}

/** The checks and resends of one opening of the code step. */
export function useCodeStep(email: string) {
  const { verifyEmailCode, recordWrongCodeAnswer } = useAppActions()
  const get = useGetAppState()
  const mailCode = useMailCode()
  const [checking, runCheck] = useSingleFlight()
  const [resending, runResend] = useSingleFlight()
  const [error, setError] = useState<VerifyError | null>(
    get().wrongCodeAnswers >= MAX_CODE_ATTEMPTS ? 'tooMany' : null,
  )
  const [resent, setResent] = useState(false)
  // A counter rather than a flag, so every clearing gives a new value.
  const [clearKey, setClearKey] = useState(0)
  const emptyBoxes = () => setClearKey((key) => key + 1)

  async function check(code: string): Promise<void> {
    // Stays in force until a resend resets the error.
    if (error === 'tooMany') return
    const isSameAccount = sameAccount({ get })
    setError(null)
    try {
      await atLeast(verifyEmailCode(code))
    } catch (refusal) {
      logFailure('verifyEmailCode')(refusal)
      if (!isSameAccount()) return
      // Read after the wait to get the current count: 3 earlier wrong answers give `invalid`, 4
      // give `tooMany`.
      const kind = classifyVerifyError(refusal, get().wrongCodeAnswers)
      if (blamesTheCode(kind)) recordWrongCodeAnswer()
      setError(kind)
      emptyBoxes()
    }
  }

  async function resend(): Promise<void> {
    setError(null)
    setResent(false)
    const mailing = await mailCode(email, 'resend')
    if ('error' in mailing) setError(hasHttpStatus(mailing.error) ? 'generic' : 'network')
    if (mailing.outcome !== 'sent') return
    setResent(true)
    // Over six old digits, every keystroke of the new code would go out as a wrong answer.
    emptyBoxes()
  }

  return {
    checking,
    resending,
    error,
    resent,
    clearKey,
    check: (code: string) => runCheck(() => check(code)),
    resend: () => runResend(resend),
  }
}
