import fs from 'node:fs'
import path from 'node:path'
import { runCommand } from '../lib/commands.ts'
import { type Log, Refusal } from '../lib/pipelineStep.ts'
import { ROOT } from '../lib/project.ts'
import { detectBinaryTarget, readHead } from './binaryHeader.ts'

export const FFMPEG_PACKAGE = 'node_modules/ffmpeg-static'

export const ffmpegFileName = (system: string) => (system === 'win32' ? 'ffmpeg.exe' : 'ffmpeg')

/** Makes the FFmpeg that the packager copies one that runs on the target. */
export function ensureFfmpeg(system: string, arch: string, { say }: Log, root = ROOT): void {
  const target = `${system}/${arch}`
  if (target === 'win32/arm64') {
    throw new Refusal('ffmpeg-static has no win32/arm64 binary — build Windows as x64')
  }

  const folder = path.join(root, FFMPEG_PACKAGE)
  const binary = path.join(folder, ffmpegFileName(system))
  const current = () =>
    fs.existsSync(binary) ? (detectBinaryTarget(readHead(binary)) ?? 'unknown') : 'missing'
  if (current() === target) {
    say(`already ${target} — nothing to do`)
    return
  }

  say(`${current()} → ${target}, reinstalling`)
  // The install step leaves any file that it finds in place, whatever that was built for.
  fs.rmSync(binary, { force: true })
  try {
    runCommand(process.execPath, ['install.js'], {
      cwd: folder,
      env: { npm_config_platform: system, npm_config_arch: arch },
    })
  } catch (error) {
    // Half a download begins like the whole, and the next run would keep it.
    fs.rmSync(binary, { force: true })
    throw error
  }
  if (current() !== target) {
    throw new Refusal(`reinstall produced "${current()}", expected "${target}"`)
  }
  say(`ffmpeg is now ${target}`)
}
