import type { Listeners } from '../../../shared/listeners.ts'
import type { Cancellable } from '../shell.ts'

/** Raises an event that any listener may cancel. True when none did. */
export function raise(listeners: Listeners<[Cancellable]>): boolean {
  let proceeds = true
  listeners.emit({
    preventDefault() {
      proceeds = false
    },
  })
  return proceeds
}
