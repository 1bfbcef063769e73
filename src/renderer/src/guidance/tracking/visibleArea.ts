import { type Box, windowSize } from '../../components/overlay/placement.ts'
import { clamp } from '../../lib/clamp.ts'

/** Kept free around a control that is scrolled into view, so that its ring shows whole. */
const REVEAL_MARGIN = 16

/** The containers that scroll an element, innermost first. */
export function scrollersOf(element: Element): Element[] {
  const parent = element.parentElement
  if (!parent || getComputedStyle(element).position === 'fixed') return []
  const scrolls = /auto|scroll/.test(getComputedStyle(parent).overflow)
  return scrolls ? [parent, ...scrollersOf(parent)] : scrollersOf(parent)
}

/** What the window and the scrollers leave in sight of a control, if anything. */
export function visiblePart(control: Element, scrollers: Element[]): Box | null {
  const boxes = [control, ...scrollers].map((element) => element.getBoundingClientRect())
  const { width, height } = windowSize()
  const left = Math.max(0, ...boxes.map((box) => box.left))
  const top = Math.max(0, ...boxes.map((box) => box.top))
  const right = Math.min(width, ...boxes.map((box) => box.right))
  const bottom = Math.min(height, ...boxes.map((box) => box.bottom))
  return left < right && top < bottom ? { left, top, right, bottom } : null
}

/** How far to scroll so that a span lies within `from` and `to`. Of a longer one, its start is enough. */
function distanceInto(start: number, end: number, from: number, to: number): number {
  const toStart = start - from - REVEAL_MARGIN
  if (start < from) return toStart
  if (end - start > to - from) return start > (from + to) / 2 ? toStart : 0
  return end > to ? clamp(end - to + REVEAL_MARGIN, 0, toStart) : 0
}

/** `scrollIntoView` would also shift the boxes that merely clip, such as a panel sliding in. */
export function reveal(control: Element, scrollers: Element[]): void {
  for (const scroller of scrollers) {
    const box = control.getBoundingClientRect()
    const area = scroller.getBoundingClientRect()
    scroller.scrollTop += distanceInto(box.top, box.bottom, area.top, area.bottom)
    scroller.scrollLeft += distanceInto(box.left, box.right, area.left, area.right)
  }
}
