import { clamp } from '../../lib/clamp.ts'

export interface Size {
  width: number
  height: number
}

/** What the user asked of the notes panel; each layout keeps its own wish. */
export type DesiredSize = Partial<Size>

/** The notes panel's extent along the axis on which it can be resized. */
export interface NotesSize {
  value: number
  min: number
  max: number
}

const NARROW_BELOW_PX = 720
const UNMEASURED_WIDTH = 1000

// These three mirror the layout's stylesheet.
export const EDGE_INSET = 16
const TOP_INSET = 84
const SEPARATOR = 8

export const isNarrow = ({ width }: Size) => width > 0 && width < NARROW_BELOW_PX

export const heldTo = ({ min, max }: Omit<NotesSize, 'value'>, size: number) =>
  clamp(size, min, max)

function notesWidth(areaWidth: number, desiredWidth?: number): NotesSize {
  const inner = (areaWidth || UNMEASURED_WIDTH) - 2 * EDGE_INSET - SEPARATOR
  const maxNotesWidth = Math.max(300, inner - 340)
  const bounds = { min: 300, max: maxNotesWidth }
  return { ...bounds, value: heldTo(bounds, desiredWidth ?? Math.min(380, inner / 2)) }
}

function notesHeight(heightBelowControls: number, desiredHeight?: number): NotesSize {
  const availableHeight = Math.max(280, heightBelowControls - TOP_INSET - EDGE_INSET - SEPARATOR)
  const maxNotesHeight = Math.max(160, availableHeight - 120)
  const bounds = { min: 160, max: maxNotesHeight }
  return { ...bounds, value: heldTo(bounds, desiredHeight ?? 0.6 * availableHeight) }
}

/** A wish that does not fit is only held back, so it is granted again once there is room. */
export function notesSize(area: Size, compactHeight: number, desired: DesiredSize): NotesSize {
  return isNarrow(area)
    ? notesHeight(area.height - compactHeight, desired.height)
    : notesWidth(area.width, desired.width)
}
