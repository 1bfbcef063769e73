import { GLYPH_BOX, type Glyph } from './glyphs.ts'

export type Colour = readonly [red: number, green: number, blue: number]

const SUPERSAMPLE = 8
const SAMPLE_OFFSETS = Array.from({ length: SUPERSAMPLE }, (_, i) => (i + 0.5) / SUPERSAMPLE)

function coverage(glyph: Glyph, x: number, y: number, scale: number): number {
  const hits = SAMPLE_OFFSETS.flatMap((dy) =>
    SAMPLE_OFFSETS.filter((dx) => glyph([(x + dx) / scale, (y + dy) / scale])),
  )
  return hits.length / SUPERSAMPLE ** 2
}

/** Rows of RGBA from the top. Every pixel has the colour; only its alpha carries the shape. */
export function rasterize(size: number, colour: Colour, glyph: Glyph): Buffer[] {
  const positions = [...Array(size).keys()]
  const alpha = (x: number, y: number) => Math.round(coverage(glyph, x, y, size / GLYPH_BOX) * 255)
  return positions.map((y) => Buffer.from(positions.flatMap((x) => [...colour, alpha(x, y)])))
}
