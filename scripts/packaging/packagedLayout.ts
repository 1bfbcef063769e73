// Where the packager puts things.

import fs from 'node:fs'
import path from 'node:path'
import type { ReleaseTarget } from '../feed/releaseTarget.ts'

export const ARCHIVE = 'app.asar'
/** Beside the archive: what must exist as a real file, because the system has to load or run it. */
export const UNPACKED = `${ARCHIVE}.unpacked`
export const DEMO_NARRATION = 'demo/demo-intro.wav'
export const WINDOWS_RESOURCES = 'win-unpacked/resources'

/** Joins the catalog's icon to the key in `Info.plist`. */
export const ICON_NAME = 'Kelo'

/** What macOS shows when it asks whether the computer's sound may be recorded. */
export const AUDIO_CAPTURE_PURPOSE = 'Кело записывает звук встречи'

export interface PackagedBuild extends ReleaseTarget {
  dist: string
}

/** The bundle bears the display name, so it is looked for and never spelled. */
export function appRootFor(dist: string, arch: string): string | undefined {
  const folder = path.resolve(dist, arch === 'arm64' ? 'mac-arm64' : 'mac')
  const entries = fs.existsSync(folder) ? fs.readdirSync(folder) : []
  const bundle = entries.find((name) => name.endsWith('.app'))
  return bundle && path.join(folder, bundle)
}

/** The path of a file among a build's resources, if it is there. */
export function findResource({ dist, platform, arch }: PackagedBuild, name: string) {
  const [root, resources] =
    platform === 'win' ? [dist, WINDOWS_RESOURCES] : [appRootFor(dist, arch), 'Contents/Resources']
  const file = root && path.join(root, resources, name)
  return file && fs.existsSync(file) ? file : undefined
}
