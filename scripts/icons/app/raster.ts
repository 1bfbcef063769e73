import fs from 'node:fs'
import { Resvg } from '@resvg/resvg-js'

const SIZE = 1024
/** The side of the tile in macOS's icon grid. An icon without the margin looks too large. */
const TILE = 824

/** Draws an SVG or PNG file on a transparent square, and gives that as an 8-bit RGBA PNG. */
export function raster(file: string, { inset = false } = {}): Buffer {
  const type = file.endsWith('.svg') ? 'image/svg+xml' : 'image/png'
  const side = inset ? TILE : SIZE
  const margin = (SIZE - side) / 2
  const canvas = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}">
    <image x="${margin}" y="${margin}" width="${side}" height="${side}"
      href="data:${type};base64,${fs.readFileSync(file, 'base64')}"/>
  </svg>`
  return new Resvg(canvas, { font: { loadSystemFonts: false } }).render().asPng()
}

export const wroteIcon = (file: string): string => `wrote ${file} (${SIZE}×${SIZE})`
