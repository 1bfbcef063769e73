/*
 * Works out where a popover goes from plain rectangles, without touching the page. The preference
 * picks a function that chooses a side, and the result is then pushed inside the window's margins,
 * even if it then covers the anchor.
 */
import { type Box, fits, keepInside, type Position, type Size, WINDOW_MARGIN } from './placement.ts'

const GAP = 8

export type PlacementPreference = 'right' | 'bottom-end'

function beside(anchor: Box, { width }: Size, viewport: Size): Position {
  const right = anchor.right + GAP
  const left = anchor.left - GAP - width
  const isLeftRoomier = anchor.left > viewport.width - anchor.right
  const staysRight = fits(right, width, viewport.width) || !isLeftRoomier
  return { left: staysRight ? right : left, top: anchor.top }
}

function under(anchor: Box, { width, height }: Size, viewport: Size): Position {
  const below = anchor.bottom + GAP
  const above = anchor.top - GAP - height
  // It goes up only if it fits there whole. With neither side free, it starts from below: 348 for
  // a height of 600 in a window of 700 becomes 92.
  const goesUp = !fits(below, height, viewport.height) && above >= WINDOW_MARGIN
  return { left: anchor.right - width, top: goesUp ? above : below }
}

/** On the preferred side of the anchor, or else on the opposite one; always inside the window. */
export function computePopoverPosition(
  anchor: Box,
  popover: Size,
  viewport: Size,
  prefer: PlacementPreference,
): Position {
  const { left, top } = (prefer === 'right' ? beside : under)(anchor, popover, viewport)
  return {
    left: keepInside(left, popover.width, viewport.width),
    top: keepInside(top, popover.height, viewport.height),
  }
}
