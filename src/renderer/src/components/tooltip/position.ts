/*
 * Puts the plate next to its owner: it measures both, picks a side with room and writes the result
 * to the plate's inline style.
 */
import {
  type Box,
  fits,
  keepInside,
  type Position,
  type Size,
  WINDOW_MARGIN,
  windowSize,
} from '../overlay/placement.ts'

const GAP = 6

/**
 * Prefers the right side; without room there it goes to the left, but no closer to the window's
 * edge than the margin.
 */
function beside(owner: Box, plate: Size, view: Size): Position {
  const right = owner.right + GAP
  const left = Math.max(WINDOW_MARGIN, owner.left - GAP - plate.width)
  return {
    left: fits(right, plate.width, view.width) ? right : left,
    top: keepInside((owner.top + owner.bottom - plate.height) / 2, plate.height, view.height),
  }
}

function over(owner: Box, plate: Size, view: Size): Position {
  // With an owner at top 100 and a plate 24 high this is 100 - 6 - 24 = 70; a result below the
  // margin sends the plate under the owner instead.
  const above = owner.top - GAP - plate.height
  return {
    left: keepInside((owner.left + owner.right - plate.width) / 2, plate.width, view.width),
    top: above >= WINDOW_MARGIN ? above : keepInside(owner.bottom + GAP, plate.height, view.height),
  }
}

export function positionPlate(plate: HTMLElement, owner: Element): void {
  // At its last spot, near an edge, the plate may have wrapped narrower than it needs to.
  Object.assign(plate.style, { left: '0px', top: '0px' })
  const place = owner.getAttribute('data-tip-side') === 'right' ? beside : over
  const { left, top } = place(
    owner.getBoundingClientRect(),
    plate.getBoundingClientRect(),
    windowSize(),
  )
  Object.assign(plate.style, { left: `${left}px`, top: `${top}px` })
}
