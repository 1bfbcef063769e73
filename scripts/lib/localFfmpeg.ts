import fs from 'node:fs'
import path from 'node:path'
import { findFfmpeg } from '../../src/main/shell/findFfmpeg.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { ensureFfmpeg, FFMPEG_PACKAGE, ffmpegFileName } from '../packaging/ffmpegBinary.ts'
import { runTool } from './commands.ts'
import { ROOT } from './project.ts'
import { ensureSystemTools } from './systemTools.ts'

/**
 * Sees to it that a checkout finds an FFmpeg that runs, or says how to install one. macOS and
 * Windows have no package manager of their own, so they get the one that a release brings along.
 */
export function ensureFfmpegForRun(platform: NodeJS.Platform = process.platform, root = ROOT) {
  const found = findFfmpeg({ platform, isPackaged: false, mainCode: path.join(root, 'out/main') })
  if (found && runTool(found, ['-version']).status === 0) return
  if (found) console.warn(`Kelo: ${found} does not run`)

  // A download that was interrupted leaves half a program, which would be taken for the whole.
  fs.rmSync(path.join(root, FFMPEG_PACKAGE, ffmpegFileName(platform)), { force: true })
  if (platform !== 'linux') {
    const log = { say: (line: string) => console.log(`Kelo: FFmpeg: ${line}`), warn: console.warn }
    try {
      return ensureFfmpeg(platform, process.arch, log, root)
    } catch (error) {
      console.warn(
        `Kelo: FFmpeg was not fetched, so no recording can be stored yet: ${errorMessage(error)}`,
      )
    }
  }
  ensureSystemTools(['ffmpeg'])
}
