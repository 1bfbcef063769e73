import {
  type Box,
  keepInside,
  type Position,
  type Size,
  WINDOW_MARGIN,
} from '../../components/overlay/placement.ts'
import { clamp } from '../../lib/clamp.ts'

/** The ring lies this far outside its control. */
const RING_INSET = 4
/** Between the ring and the bubble. The arrow's tip stays inside it. */
const GAP = 12
/** Keeps the arrow off the bubble's rounded corners. */
const ARROW_EDGE = 18
/** Above or below a target, where the arrow sits along the bubble. */
const ARROW_IN = 28
/** How far inside a broad target the bubble starts. */
const START_INSET = 16
/** A target that is this much wider than the bubble gets it below or above. */
const WIDE_EXTRA = 48

type Side = 'right' | 'left' | 'bottom' | 'top'

interface Placement extends Position {
  /** Of the target. */
  side: Side
  /** Of the arrow's centre, along the edge that faces the target. */
  arrowOffset: number
}

/** Around the control, and flush with an edge of the window that it would cross. */
export function ringBox(control: Box, view: Size): Box {
  return {
    left: Math.max(0, control.left - RING_INSET),
    top: Math.max(0, control.top - RING_INSET),
    right: Math.min(view.width, control.right + RING_INSET),
    bottom: Math.min(view.height, control.bottom + RING_INSET),
  }
}

const CORNERS = [
  'borderTopLeftRadius',
  'borderTopRightRadius',
  'borderBottomRightRadius',
  'borderBottomLeftRadius',
] as const

/** The ring keeps its control's shape, corner by corner. */
export function ringRadius(style: Pick<CSSStyleDeclaration, (typeof CORNERS)[number]>): string {
  return CORNERS.map((corner) => {
    const [radius = ''] = style[corner].split(' ')
    return radius.endsWith('%') ? radius : `${(Number.parseFloat(radius) || 0) + RING_INSET}px`
  }).join(' ')
}

/** The first side on which the bubble fits, or else the one where it lacks least. */
function chooseSide(target: Box, size: Size, view: Size): Side {
  const spare = GAP + WINDOW_MARGIN
  const room = {
    right: view.width - target.right - size.width - spare,
    left: target.left - size.width - spare,
    bottom: view.height - target.bottom - size.height - spare,
    top: target.top - size.height - spare,
  }
  const isWide = target.right - target.left > size.width + WIDE_EXTRA
  const order: Side[] = isWide
    ? ['bottom', 'top', 'right', 'left']
    : ['right', 'left', 'bottom', 'top']
  const roomiest = order.reduce((best, side) => (room[side] > room[best] ? side : best))
  return order.find((side) => room[side] >= 0) ?? roomiest
}

const arrowAt = (offset: number, edge: number) => clamp(offset, ARROW_EDGE, edge - ARROW_EDGE)

/** The bubble slides along its side to stay in the window, but never towards the target. */
export function placePopover(target: Box, size: Size, view: Size): Placement {
  const side = chooseSide(target, size, view)

  if (side === 'right' || side === 'left') {
    const aim = (target.top + target.bottom) / 2
    const top = keepInside(aim - size.height / 2, size.height, view.height)
    const left = side === 'right' ? target.right + GAP : target.left - GAP - size.width
    return { side, left, top, arrowOffset: arrowAt(aim - top, size.height) }
  }

  const isNarrow = target.right - target.left < size.width
  const aim = isNarrow ? (target.left + target.right) / 2 : target.left + START_INSET + ARROW_IN
  const left = keepInside(aim - ARROW_IN, size.width, view.width)
  const top = side === 'bottom' ? target.bottom + GAP : target.top - GAP - size.height
  return { side, left, top, arrowOffset: arrowAt(aim - left, size.width) }
}
