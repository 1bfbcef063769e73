import {
  type Box,
  fits,
  keepInside,
  type Position,
  placeOnRoomierSide,
  type Size,
} from '../overlay/placement.ts'

const GAP = 6

export interface ListPlacement extends Position {
  minWidth: number
  maxHeight?: number
}

/** At least as wide as the trigger, and flush with its start unless that would leave the window. */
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
  return { left, minWidth, ...placeOnRoomierSide(trigger, list.height, GAP, view) }
}
