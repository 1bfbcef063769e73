import { type RefObject, useLayoutEffect, useState } from 'react'
import { type Box, type Position, placeBelow } from '../overlay/placement.ts'

const MENU_GAP = 4

/**
 * Where a fixed menu stands by its anchor and inside the window. It is measured before the first
 * paint, and again when `key` changes along with the menu's content.
 */
export function useViewportFit(
  ref: RefObject<HTMLElement | null>,
  anchor: Pick<Box, 'top' | 'bottom'> | null | undefined,
  preferredLeft: number,
  key?: unknown,
): Position {
  const [fitted, setFitted] = useState<Position>()

  useLayoutEffect(() => {
    if (!ref.current || !anchor) return
    const size = ref.current.getBoundingClientRect()
    const next = placeBelow(anchor, size, { gap: MENU_GAP, left: preferredLeft })
    setFitted((last) => (last?.top === next.top && last.left === next.left ? last : next))
  }, [ref, anchor, preferredLeft, key])
  return fitted ?? { top: (anchor?.bottom ?? 0) + MENU_GAP, left: preferredLeft }
}
