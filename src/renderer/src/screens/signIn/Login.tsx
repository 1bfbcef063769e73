import { useEffect, useState } from 'react'
import { kelo } from '../../kelo.ts'
import { useAppState } from '../../state/useApp.ts'
import { SignInForm } from './SignInForm.tsx'
import { useSignInForm } from './useSignInForm.ts'
import { Welcome } from './Welcome.tsx'
import './signIn.css'

/** True on a device that has nowhere safe to keep a session. */
function useSessionOnly(): boolean {
  const [sessionOnly, setSessionOnly] = useState(false)
  useEffect(() => {
    kelo.isSessionPersistent().then(
      (persistent) => setSessionOnly(!persistent),
      // Without an answer the note stays hidden; signing in works either way.
      () => {},
    )
  }, [])
  return sessionOnly
}

/** The way in: a choice of three, or at once the form that another screen has asked for. */
export function Login() {
  const loginIntent = useAppState((state) => state.loginIntent)
  const [step, setStep] = useState<'welcome' | 'form'>(loginIntent ? 'form' : 'welcome')
  const { leave, ...controls } = useSignInForm(loginIntent?.mode ?? 'login')
  const sessionOnly = useSessionOnly()

  if (step === 'form') {
    return (
      <SignInForm
        {...controls}
        sessionOnly={sessionOnly}
        onBack={() => {
          leave()
          setStep('welcome')
        }}
      />
    )
  }
  return (
    <Welcome
      onOpenForm={(mode) => {
        controls.dispatch({ type: 'switched', mode })
        setStep('form')
      }}
    />
  )
}
