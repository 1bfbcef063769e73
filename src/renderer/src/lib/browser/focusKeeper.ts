import type { FocusEvent as FocusChange } from 'react'
import type { Unsubscribe } from '../../../../shared/listeners.ts'

const CONTROLS = 'button, [href], input, select, textarea, [tabindex], [contenteditable="true"]'

const SCREEN = 'h1, main'

/** How far a control that can no longer take the focus looks around itself for another. */
const REGIONS = `${SCREEN}, aside, [role="dialog"]`

/** Has the focus, or had it as it went away. Who clicks beside everything is at the heading. */
let holder: HTMLElement | null = null

/** Who gets the focus that an element takes away with it. */
const heirs = new WeakMap<Element, Element | null>()

/** The open dialogs and pop-ups, oldest first. */
const scopes: HTMLElement[] = []

const canTakeFocus = (element: Element): boolean =>
  element.isConnected && !element.closest('[inert], [hidden], :disabled')

/** The elements inside `scope` that Tab stops at, in document order. */
export function tabStops(scope: Element): HTMLElement[] {
  return [...scope.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (element) => canTakeFocus(element) && !element.matches('[tabindex="-1"]'),
  )
}

/**
 * Whether the user has a text field in hand, be it behind another program. Another screen would take
 * it away, or change what the agent is being asked about.
 */
export function isTyping(): boolean {
  return document.activeElement?.matches('input, textarea, [contenteditable="true"]') ?? false
}

export const focusHolder = () => holder

/** The ref of a row in a list, whose heir is the next row, or else the one before. */
export const passToNextRow = (row: HTMLElement | null) => () => {
  if (row) heirs.set(row, row.nextElementSibling ?? row.previousElementSibling)
}

/** For what appears by itself: once it goes, the focus that it has taken goes back to where it was. */
export function returnFocus({ currentTarget, relatedTarget }: FocusChange): void {
  if (!currentTarget.contains(relatedTarget)) heirs.set(currentTarget, relatedTarget)
}

/**
 * What an element names in `data-focus-heir`; of several, the first that is there. The screen behind
 * an open dialog can show the same names.
 */
function namedBy(element: Element): Element | undefined {
  const selector = element.getAttribute('data-focus-heir')
  if (!selector) return undefined
  const named = [...document.querySelectorAll(selector)].filter(canTakeFocus)
  return named.find((heir) => scopes.at(-1)?.contains(heir)) ?? named[0]
}

/** The element itself, if it is a control, or else the first control in it. A screen has none. */
function controlIn(element: Element): HTMLElement | undefined {
  if (!canTakeFocus(element) || element.matches(SCREEN)) return undefined
  return element instanceof HTMLElement && element.matches(CONTROLS)
    ? element
    : tabStops(element)[0]
}

/** The heading of the screen, or of the agent that covers it. */
function heading(): HTMLElement | null {
  const view = document.querySelector<HTMLElement>('main:not([inert] *), .agent-rail')
  return view?.querySelector<HTMLElement>('h1:not([hidden] *)') ?? view
}

/** Gives the focus that an element takes away with it to its heir, or else to the heading. */
function passFocusOn(gone: Element): void {
  if (!holder || !gone.contains(holder)) return
  // Each is asked once: the rows of a list that goes away as a whole have named one another.
  const asked = new Set<Element>()
  let at: Element | null = gone
  do {
    const heir: Element | null | undefined = asked.has(at) ? null : (namedBy(at) ?? heirs.get(at))
    asked.add(at)
    at = heir ?? (at.matches(REGIONS) ? null : at.parentElement)
  } while (at && !controlIn(at))
  const next = (at && controlIn(at)) ?? scopes.at(-1) ?? heading()
  // A heading can take the focus only then.
  if (next && !next.matches(CONTROLS)) next.tabIndex = -1
  next?.focus({ preventScroll: true })
}

/**
 * Says that a dialog or pop-up is open. As it closes, the focus goes back to its opener, unless the
 * user has taken it elsewhere.
 */
export function openScope(scope: HTMLElement, opener: Element | null): () => void {
  heirs.set(scope, opener)
  scopes.push(scope)
  return () => {
    scopes.splice(scopes.indexOf(scope), 1)
    passFocusOn(scope)
  }
}

/**
 * With nothing to undo where the focus is, the browser goes on in the text that was typed in last, and
 * so does its redo. Only who has clicked beside everything means that text, and only if it is in sight.
 */
function keepUndoInFocus(event: InputEvent): void {
  const { inputType, target } = event
  const focused = document.activeElement
  if (!inputType.startsWith('history') || !(target instanceof Element)) return
  // Such a click gives the focus to the page, a heading, the agent or the dialog around the text.
  const isBeside = focused?.contains(target) || focused?.matches(`${SCREEN}, aside`)
  const isMeant = target.contains(focused) || (isBeside && canTakeFocus(target))
  if (!isMeant) event.preventDefault()
}

/**
 * The browser drops the focus when the focused control is disabled, hidden or removed. This hands it
 * on to the heir that the control, or what went away with it, has named, or else to the heading.
 */
export function keepFocus(): Unsubscribe {
  let isWaiting = false
  const isLost = () =>
    holder !== null && document.activeElement === document.body && !canTakeFocus(holder)

  function settle(): void {
    isWaiting = false
    if (holder && isLost()) passFocusOn(holder)
  }

  function check(): void {
    holder ??= heading()
    if (isWaiting || !isLost()) return
    isWaiting = true
    // What takes the control's place may claim the focus itself, and does so once it is drawn.
    setTimeout(settle)
  }

  function noteFocus({ target }: FocusEvent): void {
    if (target instanceof HTMLElement) holder = target
  }

  function noteLeaving(): void {
    // A control that is being removed is still there, and so it is behind another program.
    queueMicrotask(() => {
      if (document.activeElement !== document.body) return
      if (holder && canTakeFocus(holder)) holder = heading()
      check()
    })
  }

  const observer = new MutationObserver(check)
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'inert'],
  })
  document.addEventListener('focusin', noteFocus)
  document.addEventListener('focusout', noteLeaving)
  document.addEventListener('beforeinput', keepUndoInFocus, true)

  return () => {
    observer.disconnect()
    document.removeEventListener('focusin', noteFocus)
    document.removeEventListener('focusout', noteLeaving)
    document.removeEventListener('beforeinput', keepUndoInFocus, true)
    holder = null
  }
}
