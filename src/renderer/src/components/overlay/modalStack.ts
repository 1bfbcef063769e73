import { createListeners, type Unsubscribe } from '../../../../shared/listeners.ts'

interface Entry {
  element: Element
  /** Opened by the application, not at the user's request. */
  automatic: boolean
}

// The page has one stack, oldest entry first.
const entries = new Set<Entry>()
const listeners = createListeners()

/** Puts a window on the stack and returns the function that takes it off again. */
export function registerModal(element: Element, automatic = false): () => void {
  const entry = { element, automatic }
  entries.add(entry)
  listeners.emit()
  return () => {
    entries.delete(entry)
    listeners.emit()
  }
}

export function openModals(): Element[] {
  return [...entries].map(({ element }) => element).filter((element) => element.isConnected)
}

/** A window inside another is above it, whichever came first; otherwise the later one is. */
export function isTopModal(element: Element): boolean {
  const open = openModals()
  if (open.some((other) => other !== element && element.contains(other))) return false
  return open.findLast((other) => other === element || !other.contains(element)) === element
}

export function userModalCount(): number {
  return [...entries].filter(({ automatic }) => !automatic).length
}

export function subscribeModals(listener: () => void): Unsubscribe {
  return listeners.add(listener)
}
