import fs from 'node:fs'
import path from 'node:path'

interface FfmpegSearch {
  platform?: NodeJS.Platform
  isPackaged: boolean
  /** The folder of the main bundle, two levels below the application's root. */
  mainCode: string
  searchPath?: string
}

/**
 * The FFmpeg that a package brings along, and no other. A checkout uses that of ffmpeg-static
 * if it has been downloaded, and otherwise the one on the PATH.
 */
export function findFfmpeg(search: FfmpegSearch): string | undefined {
  const { isPackaged, mainCode } = search
  const { platform = process.platform, searchPath = process.env.PATH ?? '' } = search
  const root = path.resolve(mainCode, '..', '..')
  // A program cannot be started from inside the application's archive.
  const unpackedRoot = root.replace(/\.asar$/, '.asar.unpacked')
  const folders = [
    path.join(unpackedRoot, 'node_modules', 'ffmpeg-static'),
    ...(isPackaged ? [] : searchPath.split(path.delimiter).filter(path.isAbsolute)),
  ]
  return folders
    .map((folder) => path.join(folder, platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg'))
    .find((file) => fs.existsSync(file))
}
