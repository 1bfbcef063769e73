import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import {
  focusHolder,
  passFocusOn,
  rememberOpener,
  tabStops,
} from '../../lib/browser/focusKeeper.ts'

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

export interface FocusScopeOptions {
  /** Takes the focus on opening, in place of the first focusable element. */
  initialFocusRef?: RefObject<HTMLElement | null>
  /** Gets the focus back on closing, in place of the element that had it before. */
  triggerRef?: RefObject<HTMLElement | null>
}

/**
 * Moves the focus into a dialog or popover when it mounts and gives it back when it unmounts,
 * unless something else has taken it by then. The element needs `tabIndex={-1}`.
 */
export function useFocusScope(
  ref: RefObject<HTMLElement | null>,
  { initialFocusRef, triggerRef }: FocusScopeOptions = {},
): void {
  // Content that focuses itself does so before the effect below can see who had the focus.
  const [focusedBeforeMount] = useState(focusHolder)

  const enter = useEffectEvent((scope: HTMLElement) => {
    const hasFocus = scope.contains(document.activeElement)
    const opener = triggerRef?.current ?? (hasFocus ? focusedBeforeMount : focusHolder())
    if (initialFocusRef?.current) initialFocusRef.current.focus()
    else if (!hasFocus) (tabStops(scope)[0] ?? scope).focus()
    rememberOpener(scope, opener)
  })

  useEffect(() => {
    const scope = ref.current
    if (!scope) return
    enter(scope)
    return () => passFocusOn(scope)
  }, [ref])
}
