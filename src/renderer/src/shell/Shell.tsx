/*
 * Chooses what fills the window from the gate computed out of the app state: the main layout when
 * there is none, an empty frame during launch, otherwise the screen of that gate.
 */
import type { ReactNode } from 'react'
import { SessionRestoreError } from '../screens/launch/SessionRestoreError.tsx'
import { Onboarding } from '../screens/onboarding/Onboarding.tsx'
import { Login } from '../screens/signIn/Login.tsx'
import { VerifyEmailScreen } from '../screens/verifyEmail/VerifyEmailScreen.tsx'
import { useAppState } from '../state/useApp.ts'
import { type Gate, gateOf } from '../state/window/gate.ts'
import { MainLayout } from './MainLayout.tsx'
import './shell.css'

/**
 * The Record type makes a new gate without a screen a type error. Launch is excluded, so Shell
 * must return for it before the lookup.
 */
const GATE_SCREENS: Record<Exclude<Gate, 'launch'>, ReactNode> = {
  restoreError: <SessionRestoreError />,
  signIn: <Login />,
  verifyEmail: <VerifyEmailScreen />,
  onboarding: <Onboarding />,
}

export function Shell() {
  const gate = useAppState(gateOf)
  if (gate === null) return <MainLayout />
  if (gate === 'launch') return <div className="app" />

  return (
    <div className="app full" data-gate={gate}>
      <main className="main">{GATE_SCREENS[gate]}</main>
    </div>
  )
}
