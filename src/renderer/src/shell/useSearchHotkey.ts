import { useEffect } from 'react'
import { openModals } from '../components/overlay/modalStack.ts'
import { onWindow } from '../lib/teardown.ts'
import { useAppActions } from '../state/useApp.ts'

/** The key K, also on a layout whose letters are not Latin, such as the Russian one. */
function isKeyK({ key, code }: KeyboardEvent): boolean {
  return /^\p{Script=Latin}$/u.test(key) ? key.toLowerCase() === 'k' : code === 'KeyK'
}

/** Ctrl+K and ⌘K open the search from anywhere, a text field included, but not behind a dialog. */
export function useSearchHotkey(): void {
  const { go } = useAppActions()

  useEffect(
    () =>
      onWindow('keydown', (event) => {
        if (!(event.ctrlKey || event.metaKey) || !isKeyK(event)) return
        event.preventDefault()
        if (openModals().length > 0) return
        go('search')
      }),
    [go],
  )
}
