import { type RefObject, useEffect, useState } from 'react'
import { focusHolder, openScope, tabStops } from '../../lib/browser/focusKeeper.ts'

/** The buttons of a radio group are one stop: Tab leaves the group from any of them. */
function inOneRadioGroup(one: Element, other: Element): boolean {
  const group = (element: Element) =>
    element instanceof HTMLInputElement && element.type === 'radio' ? element.name : ''
  return group(one) !== '' && group(one) === group(other)
}

/** Handles a press of Tab so that the focus goes round inside `scope` instead of leaving it. */
export function trapTab(
  event: Pick<KeyboardEvent, 'shiftKey' | 'preventDefault'>,
  scope: HTMLElement,
): void {
  const stops = tabStops(scope)
  const focused = document.activeElement
  const ahead = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const staysInside =
    focused &&
    scope.contains(focused) &&
    stops.some(
      (stop) => focused.compareDocumentPosition(stop) & ahead && !inOneRadioGroup(stop, focused),
    )
  if (staysInside) return
  event.preventDefault()
  const next = stops.at(event.shiftKey ? -1 : 0) ?? scope
  next.focus()
}

/**
 * Moves the focus into a dialog, menu or popover when it mounts, unless its content has taken it
 * already. When it unmounts, the focus goes back to where it was, if it is still inside. The element
 * needs `tabIndex={-1}`.
 */
export function useFocusScope(
  ref: RefObject<HTMLElement | null>,
  first?: RefObject<HTMLElement | null>,
): void {
  // By the time of the effect, the content may have focused itself.
  const [opener] = useState(focusHolder)

  useEffect(() => {
    const scope = ref.current
    if (!scope) return
    if (!scope.contains(document.activeElement)) {
      const target = first?.current ?? tabStops(scope)[0] ?? scope
      target.focus({ preventScroll: true })
    }
    return openScope(scope, opener)
  }, [ref, first, opener])
}
