import fs from 'node:fs'
import path from 'node:path'
import { manifestName } from '../feed/releaseTarget.ts'
import { extractYamlFileNames, installerAmong } from '../feed/updateManifest.ts'

/** Only Windows updates carry our own signature, so a variant is always of this target. */
export const VARIANT = { platform: 'win', arch: 'x64' } as const
export const MANIFEST = manifestName(VARIANT.platform)

export function flagValue(args: string[], flag: string): string | undefined {
  return args.includes(flag) ? args[args.indexOf(flag) + 1] : undefined
}

/** The manifest decides, since the folder may still hold the previous variant's installer. */
export function readVariant(folder: string) {
  const manifest = fs.readFileSync(path.join(folder, MANIFEST), 'utf8')
  const names = extractYamlFileNames(manifest, MANIFEST)
  return { manifest, installerName: installerAmong(names, VARIANT.platform) }
}

/** The block map stays behind, so that the updater downloads the whole installer. */
export function copyVariant(from: string, to: string, installerName: string): void {
  fs.mkdirSync(to, { recursive: true })
  for (const name of [installerName, MANIFEST]) {
    fs.copyFileSync(path.join(from, name), path.join(to, name))
  }
}
