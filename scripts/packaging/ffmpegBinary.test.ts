/*
 * Takes `ensureFfmpeg` through a binary that fits, one that must be replaced, and two requests
 * that are refused. The calls share one folder, so each starts from what the one before it left
 * there.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { machO, writeFiles } from '../../test/support/release/binaries.ts'
import { FFMPEG_STAND_IN } from '../../test/support/release/checkout.ts'
import { recordedLog } from '../../test/support/release/tools.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { ROOT } from '../lib/project.ts'
import { readHead } from './binaryHeader.ts'
import { ensureFfmpeg, FFMPEG_PACKAGE } from './ffmpegBinary.ts'

test('FFmpeg is replaced exactly when it is for another system or architecture', () => {
  // A native module's header is enough to pass for a Linux arm64 program, since only the header is
  // read. The file named `linux-x64` holds a macOS binary, so that the last reinstall yields the
  // wrong system.
  const root = writeFiles(tempDir(), {
    ...FFMPEG_STAND_IN,
    [`${FFMPEG_PACKAGE}/ffmpeg`]: readHead(
      path.join(ROOT, 'node_modules/better-sqlite3/prebuilds/linux-arm64.node'),
    ),
    [`${FFMPEG_PACKAGE}/linux-x64`]: machO('x64'),
  })
  const log = recordedLog()

  ensureFfmpeg('linux', 'arm64', log, root)
  ensureFfmpeg('darwin', 'arm64', log, root)
  expect(log.lines).toEqual([
    'already linux/arm64 — nothing to do',
    'linux/arm64 → darwin/arm64, reinstalling',
    'ffmpeg is now darwin/arm64',
  ])
  expect(fs.readFileSync(path.join(root, FFMPEG_PACKAGE, 'ffmpeg'))).toEqual(machO('arm64'))

  // Refused before any file is touched, so the macOS binary is still in place for the next call.
  expect(() => ensureFfmpeg('win32', 'arm64', log, root)).toThrow('build Windows as x64')
  expect(() => ensureFfmpeg('linux', 'x64', log, root)).toThrow('reinstall produced "darwin/x64"')
})
