import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { onWindow, teardownOf } from '../../lib/teardown.ts'

/** A field that gives up what was typed when it is left stays as it is. */
function leaveField(): void {
  const field = document.activeElement
  if (!(field instanceof HTMLElement) || field.matches('[data-discards]')) return
  field.blur()
  // While another program has the focus, the browser reports no blur.
  if (!document.hasFocus()) field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  // A closed window can be opened again.
  field.focus({ preventScroll: true })
}

/**
 * Texts and names are saved when the focus leaves them, which a quit by keyboard never makes it do.
 * This is the last moment at which the page can be sure that its requests are taken.
 */
export function leaveFieldAtUnload(): Unsubscribe {
  return teardownOf(onWindow('beforeunload', leaveField), window.keloWindow?.onLeaving(leaveField))
}
