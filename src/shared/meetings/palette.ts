/** The colours that a meeting's speakers get, in order. */
export const PALETTE = ['#C9A24B', '#8B9277', '#B08066', '#7E8CA0', '#9E7F9E'] as const

/** The colour of the speaker at `position`; the palette repeats. */
export function paletteColor(position: number): string {
  return PALETTE[position % PALETTE.length] ?? PALETTE[0]
}
