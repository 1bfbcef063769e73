/*
 * Derives the layout from the window's width and the app state, and follows changes of both.
 */
import { useSyncExternalStore } from 'react'
import { onWindow } from '../lib/teardown.ts'
import { useAppState } from '../state/useApp.ts'
import { layoutOf } from '../state/window/layout.ts'

/**
 * Kept outside the hook, since a new function at each render would make React subscribe again.
 */
const subscribeToResize = (listener: () => void) => onWindow('resize', listener)

export function useLayout() {
  const windowWidth = useSyncExternalStore(subscribeToResize, () => window.innerWidth)
  return useAppState((state) => layoutOf(windowWidth, state))
}
