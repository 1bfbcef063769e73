import { clamp } from '../../lib/clamp.ts'

/** What every floating thing keeps free at the window's edges, in px. */
export const WINDOW_MARGIN = 8

export type Box = Pick<DOMRectReadOnly, 'top' | 'right' | 'bottom' | 'left'>

export interface Size {
  width: number
  height: number
}

export interface Position {
  top: number
  left: number
}

export function windowSize(): Size {
  return { width: window.innerWidth, height: window.innerHeight }
}

/** Whether a span that begins at `start` ends before the far margin of a window `extent` long. */
export function fits(start: number, length: number, extent: number): boolean {
  return start + length <= extent - WINDOW_MARGIN
}

/** Moves a span between the window's margins. When it is too long for both, its start stays visible. */
export function keepInside(start: number, length: number, extent: number): number {
  return clamp(start, WINDOW_MARGIN, extent - WINDOW_MARGIN - length)
}

/** Under the anchor, or above it when there is no room; as near to `left` as the window allows. */
export function placeBelow(
  anchor: Pick<Box, 'top' | 'bottom'>,
  size: Size,
  { gap, left }: { gap: number; left: number },
  view: Size = windowSize(),
): Position {
  const below = anchor.bottom + gap
  const above = Math.max(WINDOW_MARGIN, anchor.top - gap - size.height)
  return {
    top: fits(below, size.height, view.height) ? below : above,
    left: keepInside(left, size.width, view.width),
  }
}

/** For a list that can scroll: it never covers its anchor, and is shortened when neither side has room. */
export function placeOnRoomierSide(
  anchor: Pick<Box, 'top' | 'bottom'>,
  height: number,
  gap: number,
  view: Size = windowSize(),
): { top: number; maxHeight?: number } {
  const roomBelow = view.height - WINDOW_MARGIN - anchor.bottom - gap
  const roomAbove = anchor.top - gap - WINDOW_MARGIN
  const flips = height > roomBelow && roomAbove > roomBelow
  const room = flips ? roomAbove : roomBelow
  const top = flips ? anchor.top - gap - Math.min(height, room) : anchor.bottom + gap
  return height > room ? { top, maxHeight: room } : { top }
}
