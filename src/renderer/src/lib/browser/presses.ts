import type { Unsubscribe } from '../../../../shared/listeners.ts'

// A drag ends without a release, and so does a press that a menu of the system has taken over.
const TYPES = ['mousedown', 'mouseup', 'dragend', 'contextmenu'] as const

let isPressed = false
const waiting: (() => void)[] = []

/** Follows the mouse's button, for `afterPress`. */
export function watchPresses(): Unsubscribe {
  function follow({ type }: Event): void {
    isPressed = type === 'mousedown'
    // The click follows on the release at once.
    if (!isPressed) for (const act of waiting.splice(0)) setTimeout(act)
  }

  for (const type of TYPES) window.addEventListener(type, follow, true)
  return () => {
    for (const type of TYPES) window.removeEventListener(type, follow, true)
  }
}

/**
 * Has what moves the page wait for the end of a press. Otherwise the control under the pointer would
 * slip away before it is clicked.
 */
export function afterPress(act: () => void): void {
  if (isPressed) waiting.push(act)
  else act()
}
