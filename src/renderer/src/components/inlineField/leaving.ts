import { type FocusEvent, useEffectEvent, useLayoutEffect } from 'react'

/**
 * Tells leaving a field from switching to another program, which leaves it the active element, and
 * from a dialog that comes over it, which gives the focus back.
 */
export function isLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  const dialog = relatedTarget?.closest('[aria-modal]')
  return document.activeElement !== currentTarget && (!dialog || dialog.contains(currentTarget))
}

/** Says that the component goes away: a field that is removed loses the focus without a blur. */
export function useRemoval(onRemoval: () => void): void {
  const removed = useEffectEvent(onRemoval)
  useLayoutEffect(() => () => removed(), [])
}
