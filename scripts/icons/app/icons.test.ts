/*
 * Tests the application icons on throwaway copies of the build folder, with scripted answers in
 * place of `ictool`, `actool` and `plutil`. For the drawn icons, `opaqueSpan` measures how far the
 * shape reaches across the canvas, which tells a full-bleed icon from one with a margin. The
 * failure cases start from files that hold the text `old` and read them back afterwards, so a
 * refused result must leave the earlier file in place. The glass test also needs a real `ffmpeg`
 * to draw its tile.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { Resvg } from '@resvg/resvg-js'
import { expect, test } from 'vitest'
import { type Files, writeFiles } from '../../../test/support/release/binaries.ts'
import { scriptedTools, type ToolAnswers } from '../../../test/support/release/tools.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { BUILD_DIR } from '../../lib/project.ts'
import { compileIconCatalog } from './catalog.ts'
import { renderGlassIcon } from './glass.ts'
import { raster } from './raster.ts'

const after = (flag: string, args: string[]) => args[args.indexOf(flag) + 1] ?? ''

/** The first and last opaque pixel of the middle row of a 1024-pixel, 8-bit RGBA PNG. */
function opaqueSpan(png: Buffer): number[] {
  // A PNG header holds the width at byte 16, the height at 20, the bit depth at 24 and the colour
  // type at 25, where 6 means RGBA.
  expect([png.readUInt32BE(16), png.readUInt32BE(20), png[24], png[25]]).toEqual([1024, 1024, 8, 6])
  // The view box is one pixel high, so only row 512 is drawn: 4096 bytes, of which each fourth is
  // an alpha.
  const { pixels } = new Resvg(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 512 1024 1"><image href="data:image/png;base64,${png.toString('base64')}"/></svg>`,
    { font: { loadSystemFonts: false } },
  ).render()
  const alphas = [...pixels].filter((_, at) => at % 4 === 3)
  return [alphas.findIndex(Boolean), alphas.findLastIndex(Boolean)]
}

function buildFolder(): string {
  const folder = tempDir()
  fs.cpSync(BUILD_DIR, folder, { recursive: true })
  return writeFiles(folder, { 'icon.png': 'old', 'Assets.car': 'old', ictool: '' })
}

test('the flat icon fills its canvas', () => {
  expect(opaqueSpan(raster(path.join(BUILD_DIR, 'icon-source.svg')))).toEqual([0, 1023])
})

test("the glass icon is the renderer's 16-bit tile within a margin, or stays as it was", () => {
  const folder = buildFolder()
  const render = (ictool: ToolAnswers[string]) =>
    renderGlassIcon(folder, scriptedTools({ ictool }).run, path.join(folder, 'ictool'))

  // The failing run has to come first, while `icon.png` still holds `old`.
  expect(() => render({ status: 1 })).toThrow('icon.png is NOT — re-run after fixing.')
  expect(fs.readFileSync(path.join(folder, 'icon.png'), 'utf8')).toBe('old')

  const icon = render((args) => {
    const tile = '-v error -f lavfi -i color=red:s=1024x1024 -frames:v 1 -pix_fmt rgba64be'
    execFileSync('ffmpeg', [...tile.split(' '), after('--output-file', args)])
    return {}
  })
  // A tile of 824 pixels centred in 1024 leaves 100 on either side, so it covers 100 to 100 + 824
  // - 1 = 923.
  expect(opaqueSpan(fs.readFileSync(icon))).toEqual([100, 923])
})

function compile({ files = {} as Files, stdout = '', iconName = 'Kelo' }) {
  const folder = buildFolder()
  const { run } = scriptedTools({
    'xcrun actool': (args) => {
      // The case's files are spread last, so they override the sound defaults.
      writeFiles(after('--compile', args), { 'Assets.car': 'new', 'partial.plist': '', ...files })
      return { stdout }
    },
    plutil: { stdout: JSON.stringify({ CFBundleIconName: iconName }) },
  })
  return {
    attempt: () => compileIconCatalog(folder, run),
    catalog: () => fs.readFileSync(path.join(folder, 'Assets.car'), 'utf8'),
  }
}

test('a sound catalog replaces the old one', () => {
  const { attempt, catalog } = compile({})

  attempt()

  expect(catalog()).toBe('new')
})

test.each([
  ['actool reported errors', { stdout: 'Error: no layers' }],
  ['actool produced no Assets.car', { files: { 'Assets.car': '' } }],
  ['actool wrote no partial Info.plist', { files: { 'partial.plist': undefined } }],
  ['CFBundleIconName is "Icon", expected "Kelo"', { iconName: 'Icon' }],
])('the old catalog stays when %s', (message, outcome) => {
  const { attempt, catalog } = compile(outcome)

  expect(attempt).toThrow(message)
  expect(catalog()).toBe('old')
})
