/*
 * Runs the sign-in form: it sends the credentials and turns the answer into form events. Each
 * attempt gets its own check from `attempts`, and an answer that is no longer wanted is neither
 * tracked nor shown.
 */
import { useReducer, useState } from 'react'
import { createGeneration } from '../../../../shared/generation.ts'
import { atLeast } from '../../lib/busy.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { useAppActions } from '../../state/useApp.ts'
import { classifyError } from './classifyError.ts'
import { canSubmit, checkFields, emptyForm, type Mode, reduceForm } from './formState.ts'

const EVENTS = {
  login: { succeeded: 'app_login_succeeded', failed: 'app_login_failed' },
  register: { succeeded: 'app_signup_succeeded', failed: 'app_signup_failed' },
} as const

export function useSignInForm(initialMode: Mode) {
  const { login, register, cancelSignIn, track } = useAppActions()
  const [form, dispatch] = useReducer(reduceForm, initialMode, emptyForm)
  // Passed uncalled, so React creates it at mount and keeps the same one over redraws.
  const [attempts] = useState(createGeneration)

  async function submit(): Promise<void> {
    if (form.busy || !canSubmit(form)) return
    const fieldErrors = checkFields(form)
    if (fieldErrors) return dispatch({ type: 'faulted', fieldErrors })

    // Taken before the wait, because the tab can be switched meanwhile and the tracked event must
    // name the mode that was sent.
    const { mode, password } = form
    const email = form.email.trim()
    const isWanted = attempts.next()
    dispatch({ type: 'sent' })
    try {
      // `canSubmit` has seen to the consent.
      await atLeast(mode === 'login' ? login(email, password) : register(email, password, true))
      if (!isWanted()) return
      track(EVENTS[mode].succeeded)
      dispatch({ type: 'ended' })
    } catch (error) {
      // An abandoned attempt may still reject, and that is no failure to log or show.
      if (!isWanted()) return
      logFailure(mode)(error)
      const failure = classifyError(error, { email, password })
      track(EVENTS[mode].failed, { reason: failure })
      dispatch({ type: 'refused', failure })
    }
  }

  /** The service may never answer, so the form can be left while it is busy. */
  function leave(): void {
    if (!form.busy) return
    // Retires the running attempt, so a rejection that follows the cancel is ignored.
    attempts.next()
    cancelSignIn()
    dispatch({ type: 'ended' })
  }

  return { form, dispatch, submit, leave }
}

export type SignInControls = ReturnType<typeof useSignInForm>
