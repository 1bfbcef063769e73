import { type RefObject, useLayoutEffect } from 'react'
import { keepInside, placeOnRoomierSide, windowSize } from './placement.ts'

/**
 * Hangs an absolutely positioned pop-up under its parent element and inside the window. Unlike a
 * fixed menu it scrolls with the page, and it is placed anew at every render as its content changes.
 */
export function useHangBelow(
  ref: RefObject<HTMLElement | null>,
  { gap, align }: { gap: number; align: 'start' | 'end' },
): void {
  useLayoutEffect(() => {
    const popup = ref.current
    if (!popup?.parentElement) return
    const anchor = popup.parentElement.getBoundingClientRect()
    const size = popup.getBoundingClientRect()
    const preferred = align === 'end' ? anchor.right - size.width : anchor.left
    const left = keepInside(preferred, size.width, windowSize().width)
    const { top, maxHeight } = placeOnRoomierSide(anchor, size.height, gap)
    if (maxHeight !== undefined) popup.style.maxHeight = `${maxHeight}px`
    popup.style.top = `${top - anchor.top}px`
    popup.style.left = `${left - anchor.left}px`
  })
}
