/*
 * Checks which ffmpeg the search picks for a package and for a checkout, using empty files laid
 * out in a temporary folder.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { findFfmpeg } from './findFfmpeg.ts'

const PACKAGED = 'app.asar.unpacked/node_modules/ffmpeg-static/ffmpeg.exe'
const DOWNLOADED = 'checkout/node_modules/ffmpeg-static/ffmpeg.exe'
const ON_PATH = 'bin/ffmpeg.exe'

// Each row gives the application's root, the files present and the one expected. The second shows
// that a package ignores the PATH even when it has no binary of its own.
test.each([
  ['app.asar', [PACKAGED, ON_PATH], PACKAGED],
  ['app.asar', [ON_PATH], undefined],
  ['checkout', [DOWNLOADED, ON_PATH], DOWNLOADED],
  ['checkout', [ON_PATH], ON_PATH],
])('run from %s beside %j, it finds %s', (appRoot, present, found) => {
  const root = tempDir()
  for (const file of present) {
    fs.mkdirSync(path.dirname(path.join(root, file)), { recursive: true })
    fs.writeFileSync(path.join(root, file), '')
  }

  // The fixed platform makes the search look for `ffmpeg.exe` on whatever system runs the test.
  const ffmpeg = findFfmpeg({
    platform: 'win32',
    isPackaged: appRoot === 'app.asar',
    mainCode: path.join(root, appRoot, 'out', 'main'),
    searchPath: [root, path.join(root, 'bin')].join(path.delimiter),
  })
  expect(ffmpeg).toBe(found && path.join(root, found))
})
