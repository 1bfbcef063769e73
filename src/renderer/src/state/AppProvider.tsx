/*
 * Creates one app per mount, provides it to the children and starts it in an effect, whose cleanup
 * is what start returns.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { createApp } from './createApp.ts'
import { AppContext } from './useApp.ts'

export function AppProvider({ children }: { children: ReactNode }) {
  const [app] = useState(createApp)
  useEffect(() => app.start(), [app])
  return <AppContext value={app}>{children}</AppContext>
}
