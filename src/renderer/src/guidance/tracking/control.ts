import type { Unsubscribe } from '../../../../shared/listeners.ts'

const MODAL_SELECTOR = '[role="dialog"][aria-modal="true"]'

export function findControl(mark: string): HTMLElement | null {
  return document.querySelector(`[data-coach="${mark}"]`)
}

/** A control may be mounted and yet hidden, or lie under the agent's panel in a narrow window. */
export function isShown(control: Element): boolean {
  const { width, height } = control.getBoundingClientRect()
  return width > 0 && height > 0 && !control.closest('[inert]')
}

/** Some open modal window does not hold the control. A missing control is inside none. */
export function coveredByModal(control: Element | null): boolean {
  if (!document.querySelector(MODAL_SELECTOR)) return false
  return [...document.querySelectorAll(MODAL_SELECTOR)].some((modal) => !modal.contains(control))
}

/** Hears a press ahead of the control's own handlers, and leaves the event as it is. */
export function onPress(control: HTMLElement, listener: () => void): Unsubscribe {
  control.addEventListener('click', listener, true)
  return () => control.removeEventListener('click', listener, true)
}

/** Adds a description beside those that the control has of its own. */
export function describeBy(control: Element, id: string): Unsubscribe {
  const ids = () => control.getAttribute('aria-describedby')?.match(/\S+/g) ?? []
  control.setAttribute('aria-describedby', [...ids(), id].join(' '))
  return () => {
    const rest = ids().filter((other) => other !== id)
    if (rest.length > 0) control.setAttribute('aria-describedby', rest.join(' '))
    else control.removeAttribute('aria-describedby')
  }
}
