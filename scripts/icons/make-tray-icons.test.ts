/*
 * Checks the tray images in two ways. The first test runs the generator in a scratch copy of its
 * scripts and compares files, data URLs and decoded pixels with the committed ones, then takes the
 * icon file apart. The second looks only at the committed data URLs and checks colour, alpha and
 * extent. Both decode through a real `ffmpeg`.
 */
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import * as trayIcon from '../../src/main/tray/trayIcon.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { ROOT } from '../lib/project.ts'

/**
 * A plain copy of the module's exports, so that they can be looked up by a name put together at
 * run time.
 */
const committed = { ...trayIcon }

/** RGBA as another program reads it. The compressed bytes themselves vary with zlib. */
function pixelsOf(image: Buffer): Buffer {
  // With `crccheck+explode`, a wrong checksum in a PNG chunk makes `ffmpeg` fail instead of
  // passing with a warning.
  const args = '-v error -err_detect crccheck+explode -i - -f rawvideo -pix_fmt rgba -'
  return execFileSync('ffmpeg', args.split(' '), { input: image })
}

const bytesOf = (dataUrl: string) => Buffer.from(dataUrl.replace(/^.*,/, ''), 'base64')
const channel = (pixels: Buffer, index: number) => [...pixels].filter((_, at) => at % 4 === index)

test('reproduces the committed images, and packs the arch into an icon file', async () => {
  const copy = tempDir()
  for (const source of ['icons', 'lib/project.ts']) {
    const [from = '', to = ''] = [ROOT, copy].map((root) => path.join(root, 'scripts', source))
    fs.cpSync(from, to, { recursive: true })
  }
  for (const folder of ['build', 'src/main/tray']) {
    fs.mkdirSync(path.join(copy, folder), { recursive: true })
  }

  execFileSync(process.execPath, [path.join(copy, 'scripts/icons/make-tray-icons.ts')])

  const generated = await import(pathToFileURL(path.join(copy, 'src/main/tray/trayIcon.ts')).href)
  for (const [name, dataUrl] of Object.entries(committed)) {
    const file = name.toLowerCase().replace('_2x', '@2x').replace('_data_url', '.png')
    const built = (root: string) =>
      fs.readFileSync(path.join(root, 'build', file.replaceAll('_', '-')))
    expect(built(ROOT), name).toEqual(bytesOf(dataUrl))
    expect(built(copy), name).toEqual(bytesOf(generated[name]))
    expect(pixelsOf(built(copy)), name).toEqual(pixelsOf(built(ROOT)))
  }

  const ico = fs.readFileSync(path.join(copy, 'build/tray-icon.ico'))
  const entries = Array.from({ length: ico.readUInt16LE(4) }, (_, index) => {
    // The directory starts after a 6-byte header and has 16 bytes an entry: width and height
    // first, the PNG's length at 8 and its offset in the file at 12. The side is worked out from
    // the pixels too: 1024 bytes are 256 pixels, thus 16.
    const entry = ico.subarray(6 + 16 * index)
    const png = ico.subarray(entry.readUInt32LE(12)).subarray(0, entry.readUInt32LE(8))
    return [entry[0], entry[1], Math.sqrt(pixelsOf(png).length / 4)]
  })
  expect(entries).toEqual([16, 24, 32, 48].map((size) => [size, size, size]))
})

test.each([
  ['IDLE', '', 22, [4, 17], [4, 17]],
  ['RECORDING', '', 22, [1, 20], [4, 17]],
  ['IDLE', '_2X', 44, [9, 34], [9, 34]],
  ['RECORDING', '_2X', 44, [2, 41], [8, 35]],
] as const)('%s%s has one shape in white and in black', (state, scale, size, columns, rows) => {
  const white = pixelsOf(bytesOf(committed[`TRAY_ICON_${state}${scale}_DATA_URL`]))
  const black = pixelsOf(bytesOf(committed[`TRAY_ICON_${state}_BLACK${scale}_DATA_URL`]))
  const colours = (pixels: Buffer) => new Set([0, 1, 2].flatMap((index) => channel(pixels, index)))
  const covered = channel(white, 3).flatMap((alpha, at) => (alpha > 0 ? [at] : []))
  const extent = (values: number[]) => [Math.min(...values), Math.max(...values)]

  expect([colours(white), colours(black)]).toEqual([new Set([255]), new Set([0])])
  expect(channel(black, 3)).toEqual(channel(white, 3))
  expect(extent(covered.map((at) => at % size))).toEqual(columns)
  expect(extent(covered.map((at) => Math.floor(at / size)))).toEqual(rows)
})
