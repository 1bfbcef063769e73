import { twoDigits } from '../../../../../shared/time.ts'
import { MIN_BLOCK_MIN, type Placement } from '../week/layoutWeek.ts'
import { DAY_MIN } from '../week/time.ts'

export const HOUR_PX = 48
/** From this height on, an event's block has a line for its location. */
export const TALL_PX = 64
const BLOCK_LINE_PX = 15
const BLOCK_PAD_Y = 4
const LANE_GAP_PX = 3
const MIN_BLOCK_WIDTH_PX = 10

export const minutesToPx = (minutes: number) => (minutes / 60) * HOUR_PX

/** "HH:MM" of minutes since midnight; the end of the day is "00:00". */
export function fmtMin(minutes: number): string {
  return `${twoDigits(Math.floor((minutes % DAY_MIN) / 60))}:${twoDigits(minutes % 60)}`
}

export function blockHeight({ startMin, endMin }: Placement): number {
  return minutesToPx(Math.max(endMin - startMin, MIN_BLOCK_MIN))
}

export function blockLines(heightPx: number, reserved = 0): number {
  return Math.max(1, Math.floor((heightPx - BLOCK_PAD_Y) / BLOCK_LINE_PX) - reserved)
}

/**
 * Where a block stands in its day column. Blocks that share the last lane are fanned out; in a lane
 * too narrow for the day's deepest offset all steps shrink alike, so each keeps an edge to click.
 */
export function blockBox(piece: Placement, deepestOffsetPx: number) {
  const { startMin, lane, laneCount, overflowOffsetPx } = piece
  const laneWidth = `${100 / laneCount}%`
  const room = `(${laneWidth} - ${LANE_GAP_PX + MIN_BLOCK_WIDTH_PX}px)`
  const offset =
    overflowOffsetPx === 0
      ? '0px'
      : `min(${overflowOffsetPx}px, ${room} * ${overflowOffsetPx / deepestOffsetPx})`
  return {
    top: minutesToPx(startMin),
    height: blockHeight(piece),
    left: `calc(${laneWidth} * ${lane} + ${offset})`,
    width: `calc(${laneWidth} - ${LANE_GAP_PX}px - ${offset})`,
  }
}
