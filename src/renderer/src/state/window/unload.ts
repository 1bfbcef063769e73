import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { onWindow, teardownOf } from '../../lib/teardown.ts'

function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/**
 * Texts and names are saved when the focus leaves them, which a quit by keyboard never makes it do.
 * This is the last moment at which the page can be sure that its requests are taken.
 */
export function leaveFieldAtUnload(): Unsubscribe {
  return teardownOf(
    onWindow('beforeunload', leaveField),
    window.keloWindow?.onSessionEnding(leaveField),
  )
}
