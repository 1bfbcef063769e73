/*
 * Renders the application icon in three steps: the SVG glyph becomes the PNG layer of the Icon
 * Composer document, `ictool` renders that document to a tile, and the tile becomes `icon.png`.
 * Each step reads what the one before it wrote, so their order is fixed. Only the tile is
 * temporary.
 */
import fs from 'node:fs'
import path from 'node:path'
import { outputOf, type RunTool, scratchFolder } from '../../lib/commands.ts'
import { Refusal } from '../../lib/pipelineStep.ts'
import { ICON_NAME } from '../../packaging/packagedLayout.ts'
import { raster } from './raster.ts'

const ICTOOL = 'Applications/Icon Composer.app/Contents/Executables/ictool'
/**
 * Split at the spaces into separate arguments, so no value in it may contain one.
 */
const RENDITION = '--platform macOS --rendition Default --width 1024 --height 1024 --scale 1'

/** Not through `xcrun --find`, whose tool of that name cannot render. */
function findIctool(run: RunTool, override: string | undefined): string {
  const xcode = run('xcode-select', ['-p'])
  // `xcode-select -p` usually prints a path ending in `Xcode.app/Contents/Developer`; one step up
  // is `Contents`, below which the tool lies.
  const inXcode = xcode.status === 0 ? path.join(xcode.stdout.trim(), '..', ICTOOL) : undefined
  // The first candidate that exists wins: the override, then the copy inside Xcode, then a
  // separately installed Icon Composer.
  const found = [override, inXcode, `/${ICTOOL}`].find((file) => file && fs.existsSync(file))
  if (found) return found
  throw new Refusal(
    "Icon Composer's ictool was not found. Install Xcode 26+ or Icon Composer (https://developer.apple.com/icon-composer/), or point ICTOOL at the executable.",
  )
}

/** Renews the Icon Composer document's layer, then renders that document. Gives the icon's path. */
export function renderGlassIcon(buildDir: string, run: RunTool, ictoolOverride?: string): string {
  const glyph = path.join(buildDir, 'icon-glyph.svg')
  if (!fs.existsSync(glyph)) throw new Refusal(`missing glyph source: ${glyph}`)
  // Looked up before anything is written, so a missing tool leaves the document untouched.
  const ictool = findIctool(run, ictoolOverride)

  const document = path.join(buildDir, `${ICON_NAME}.icon`)
  const layer = path.join(document, 'Assets/foreground.png')
  fs.mkdirSync(path.dirname(layer), { recursive: true })
  fs.writeFileSync(layer, raster(glyph))

  using scratch = scratchFolder('kelo-icon-glass-')
  const tile = path.join(scratch.path, 'kelo-icon-glass.png')
  const icon = path.join(buildDir, 'icon.png')
  const args = [document, '--export-image', '--output-file', tile, ...RENDITION.split(' ')]
  const result = run(ictool, args)
  if (result.status !== 0) {
    throw new Refusal(
      `ictool failed: ${outputOf(result)}`,
      `${layer} is up to date, ${icon} is NOT — re-run after fixing.`,
    )
  }
  // Reached only after a successful render, so a failed one leaves the previous icon in place
  // beside the new layer.
  fs.writeFileSync(icon, raster(tile, { inset: true }))
  return icon
}
