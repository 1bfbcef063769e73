const CAL_PALETTE_SIZE = 6

function paletteIndex(connectionId: string): number {
  let hash = 0
  for (let index = 0; index < connectionId.length; index += 1) {
    hash = (hash * 31 + connectionId.charCodeAt(index)) | 0
  }
  return Math.abs(hash) % CAL_PALETTE_SIZE
}

/** The colour slot, 1 to 6. It follows from the id alone, so it lasts with nothing stored. */
export const calSlot = (connectionId: string) => paletteIndex(connectionId) + 1

/** The calendar's pair of colours, as the custom properties that blocks, bars and dots are drawn in. */
export function calendarColors(connectionId: string): Record<`--${string}`, string> {
  const slot = calSlot(connectionId)
  return { '--cal-bg': `var(--cal-${slot}-bg)`, '--cal-fg': `var(--cal-${slot}-fg)` }
}
