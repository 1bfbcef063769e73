import { useLayoutEffect, useState } from 'react'

/** How the shell shows the panel: beside the screen, over it in a narrow window, or not at all. */
export type Presentation = 'docked' | 'compact' | 'hidden'

/**
 * The state of a pop-up that closes when the presentation changes. It stays for the one render in
 * between, in which the focus can still be seen in it and moved elsewhere.
 */
export function usePopup(presentation: Presentation) {
  const [openedIn, setOpenedIn] = useState<Presentation | null>(null)
  const isOpen = openedIn !== null
  const abandoned = isOpen && openedIn !== presentation

  useLayoutEffect(() => {
    if (abandoned) setOpenedIn(null)
  }, [abandoned])

  return {
    isOpen,
    open: () => setOpenedIn(presentation),
    close: () => setOpenedIn(null),
  }
}
