import { type FocusEvent, useEffectEvent, useLayoutEffect } from 'react'

/** Tells leaving a field from switching to another program, which leaves it the active element. */
export const isLeft = ({ currentTarget }: FocusEvent) => document.activeElement !== currentTarget

/** Says that the component goes away: a field that is removed loses the focus without a blur. */
export function useRemoval(onRemoval: () => void): void {
  const removed = useEffectEvent(onRemoval)
  useLayoutEffect(() => () => removed(), [])
}
