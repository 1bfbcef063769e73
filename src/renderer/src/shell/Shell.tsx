import type { ReactNode } from 'react'
import { useAppState } from '../state/useApp.ts'
import { type Gate, gateOf } from './gate.ts'
import { MainLayout } from './MainLayout.tsx'
import './shell.css'

const GATE_SCREENS: Partial<Record<Gate, ReactNode>> = {}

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
