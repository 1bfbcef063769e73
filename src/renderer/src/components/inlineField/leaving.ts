import { type FocusEvent, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { usePageEvent } from '../overlay/dismissal.ts'

/** Tells leaving a field from switching to another program, which leaves it the active element. */
export const isLeft = ({ currentTarget }: FocusEvent) => document.activeElement !== currentTarget

/** Says that the component goes away: a field that is removed loses the focus without a blur. */
export function useRemoval(onRemoval: () => void): void {
  const removed = useEffectEvent(onRemoval)
  useLayoutEffect(() => () => removed(), [])
}

/**
 * Has what moves the page wait for the end of the press that has left the field. Otherwise the
 * control under the pointer would slip away before it is clicked.
 */
export function usePresses() {
  const isPressed = useRef(false)
  // The pointer's release is dropped where a double click has opened the field, but its press is not.
  usePageEvent('mousedown', () => {
    isPressed.current = true
  })
  usePageEvent('mouseup', () => {
    isPressed.current = false
  })

  return (act: () => void) => {
    if (!isPressed.current) return act()
    // The click follows on the release at once.
    document.addEventListener('mouseup', () => setTimeout(act), { capture: true, once: true })
  }
}
