import { useEffect } from 'react'
import { onWindow } from '../lib/teardown.ts'
import { useAppActions } from '../state/useApp.ts'

/** Ctrl+K and ⌘K open the search from anywhere, a text field included. */
export function useSearchHotkey(onNavigate: (() => void) | undefined): void {
  const { go } = useAppActions()

  useEffect(
    () =>
      onWindow('keydown', (event) => {
        if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'k') return
        event.preventDefault()
        onNavigate?.()
        go('search')
      }),
    [go, onNavigate],
  )
}
