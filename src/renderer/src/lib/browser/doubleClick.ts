import type { Unsubscribe } from '../../../../shared/listeners.ts'

const LAYERS = [
  'main',
  '.announcement-strip',
  '.overlay',
  ...['dialog', 'alertdialog', 'menu', 'listbox'].map((role) => `[role="${role}"]`),
].join()

/** The first click has only put an open list or menu away, so that the second one is the one meant. */
let hasOnlyClosed = false

/**
 * A double click is meant for what its first click hits. The rest of it is dropped where that click
 * has opened a dialog or another screen under the pointer, or closed what lay there.
 */
export function dropStrayClicks(): Unsubscribe {
  let layer: Element | null = null
  let isStray = false

  function check(event: MouseEvent): void {
    if (event.type === 'mousedown') {
      const target = event.target instanceof Element ? event.target : null
      const hit = target?.closest(LAYERS) ?? null
      if (event.detail < 2) {
        layer = hit
        hasOnlyClosed = target?.matches('.sel-backdrop, .menu-backdrop') ?? false
      }
      isStray = hit !== layer && !hasOnlyClosed
    }
    // A key clicks too, and is counted as none.
    if (!isStray || (event.type === 'click' && event.detail < 2)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  const types = ['mousedown', 'pointerup', 'click'] as const
  for (const type of types) window.addEventListener(type, check, true)
  return () => {
    for (const type of types) window.removeEventListener(type, check, true)
  }
}

/** Has a click handler act once on a double click, even if its button has become another by then. */
export const once = (act: () => unknown) => (click: { detail: number }) => {
  if (click.detail < 2 || hasOnlyClosed) act()
}
