import type { Unsubscribe } from '../../../../shared/listeners.ts'

const BACKDROPS = '.sel-backdrop, .menu-backdrop'
const LAYERS = [
  'main',
  'aside',
  '.announcement-strip',
  '.overlay',
  BACKDROPS,
  ...['dialog', 'alertdialog', 'menu', 'listbox'].map((role) => `[role="${role}"]`),
].join()
/** A button whose menu or section is open. */
const OPENED = ':is(button, [role="button"])[aria-expanded="true"]'

/** The first click has only put an open list or menu away, so that the second one is the one meant. */
let hasOnlyClosed = false

/**
 * A double click is meant for what its first click hits. The rest of it is dropped where that click
 * has opened a dialog or another screen under the pointer, or closed what lay there, and where it
 * would close a menu again that has just opened.
 */
export function dropStrayClicks(): Unsubscribe {
  let layer: Element | null = null
  let opened: Element | null = null
  let isStray = false

  function check(event: MouseEvent): void {
    if (event.type === 'pointerdown') isStray = false
    if (event.type === 'mousedown') {
      const target = event.target instanceof Element ? event.target : null
      const hit = target?.closest(LAYERS) ?? null
      const opener = target?.closest(OPENED) ?? null
      if (event.detail < 2) {
        layer = hit
        opened = opener
        hasOnlyClosed = target?.matches(BACKDROPS) ?? false
      }
      isStray = (hit !== layer || opener !== opened) && !hasOnlyClosed
    }
    // A key clicks too, and is counted as none.
    if (!isStray || (event.type === 'click' && event.detail < 2)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    // What has begun with the pointer's press, such as a drag, must not wait for its release.
    if (event.type === 'pointerup') {
      event.target?.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }))
    }
  }

  const types = ['pointerdown', 'mousedown', 'pointerup', 'click'] as const
  for (const type of types) window.addEventListener(type, check, true)
  return () => {
    for (const type of types) window.removeEventListener(type, check, true)
  }
}

/** Has a click handler act once on a double click, even if its button has become another by then. */
export const once = (act: () => unknown) => (click: { detail: number }) => {
  if (click.detail < 2 || hasOnlyClosed) act()
}
