import {
  type Box,
  fits,
  keepInside,
  type Position,
  type Size,
  WINDOW_MARGIN,
} from '../overlay/placement.ts'

const GAP = 6

export interface ListPlacement extends Position {
  minWidth: number
  maxHeight?: number
}

/** Under the trigger, or above it where there is more room; shortened when neither side has enough. */
export function placeList(
  trigger: Box,
  list: Size,
  align: 'start' | 'end',
  view: Size,
): ListPlacement {
  const minWidth = trigger.right - trigger.left
  const width = Math.max(list.width, minWidth)
  const alignsStart = align === 'start' && fits(trigger.left, width, view.width)
  const left = keepInside(alignsStart ? trigger.left : trigger.right - width, width, view.width)

  const below = trigger.bottom + GAP
  if (fits(below, list.height, view.height)) return { top: below, left, minWidth }
  if (trigger.top > view.height - trigger.bottom) {
    return {
      top: keepInside(trigger.top - GAP - list.height, list.height, view.height),
      left,
      minWidth,
    }
  }
  return { top: below, left, minWidth, maxHeight: view.height - WINDOW_MARGIN - below }
}
