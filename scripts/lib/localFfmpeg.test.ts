/*
 * Tests how a checkout on a Mac gets its FFmpeg, in scratch folders that stand for the project
 * root. One run fetches a whole binary over a truncated one; the other has an install script that
 * fails. Both pass `darwin` explicitly, so they do not depend on the system they run on.
 */
import fs from 'node:fs'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { machO, writeFiles } from '../../test/support/release/binaries.ts'
import { FFMPEG_STAND_IN } from '../../test/support/release/checkout.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { FFMPEG_PACKAGE } from '../packaging/ffmpegBinary.ts'
import { ensureFfmpegForRun } from './localFfmpeg.ts'

const BINARY = `${FFMPEG_PACKAGE}/ffmpeg`

afterEach(() => void vi.unstubAllEnvs())

test('a Mac without FFmpeg gets the one that a release brings along', () => {
  // Keeps an FFmpeg installed on this machine from being found and ending the run early.
  vi.stubEnv('PATH', '')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const ownMachine = `darwin-${process.arch}`
  const root = writeFiles(tempDir(), {
    ...FFMPEG_STAND_IN,
    [`${FFMPEG_PACKAGE}/${ownMachine}`]: machO(process.arch === 'arm64' ? 'arm64' : 'x64'),
    // What an interrupted download leaves.
    [BINARY]: machO(process.arch === 'arm64' ? 'arm64' : 'x64').subarray(0, 16),
  })

  ensureFfmpegForRun('darwin', root)

  // All bytes are compared, because the 16 left by the interrupted download are a true beginning
  // of the same file.
  const whole = fs.readFileSync(path.join(root, FFMPEG_PACKAGE, ownMachine))
  expect(fs.readFileSync(path.join(root, BINARY))).toEqual(whole)
})

test('a failed download is told, and leaves nothing behind that passes for FFmpeg', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const root = writeFiles(tempDir(), {
    [`${FFMPEG_PACKAGE}/install.js`]: `require('fs').writeFileSync('ffmpeg', 'half'); process.exit(1)`,
    [BINARY]: 'broken',
  })

  ensureFfmpegForRun('darwin', root)

  // The first warning is for the `broken` file that was found, the second for the installer's exit
  // code 1.
  expect(warn.mock.calls).toEqual([
    [`Kelo: ${path.join(root, BINARY)} does not run`],
    [expect.stringContaining('FFmpeg was not fetched')],
  ])
  // Neither `broken` nor the `half` that the installer wrote before failing may remain.
  expect(fs.existsSync(path.join(root, BINARY))).toBe(false)
})
