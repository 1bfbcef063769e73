import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { describeBy, findControl, onPress } from './control.ts'
import { type Draw, follow } from './follow.ts'

export const FIND_TIMEOUT_MS = 2000

interface Tracking {
  /** Without it nothing is measured, and only the presses and the loss are reported. */
  draw?: Draw
  /** The id of the text that describes the control meanwhile. */
  textId?: string
  onPressed(): void
  /** The control has left the page without a press, and no other has taken its mark. */
  onLost?(): void
  /** No control has carried the mark for `FIND_TIMEOUT_MS`. One that comes later is still found. */
  onMissing?(): void
}

/** Keeps hold of whichever element carries a `data-coach` mark, as elements come and go. */
export function trackControl(mark: string, tracking: Tracking): Unsubscribe {
  const { draw, textId, onPressed, onLost, onMissing } = tracking
  let control = findControl(mark)
  let pressed = false

  function attach(element: HTMLElement): Unsubscribe {
    return teardownOf(
      onPress(element, () => {
        pressed = true
        onPressed()
      }),
      textId ? describeBy(element, textId) : undefined,
      draw && follow(element, draw),
    )
  }

  function wait(): Unsubscribe {
    draw?.(null)
    const timer = setTimeout(() => onMissing?.(), FIND_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }

  const hold = () => (control ? attach(control) : wait())
  let release = hold()

  const observer = new MutationObserver(() => {
    const found = findControl(mark)
    if (found === control) return
    release()
    control = found
    release = hold()
    if (!found && !pressed) onLost?.()
  })
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['data-coach'],
  })

  return () => {
    observer.disconnect()
    release()
  }
}
