import fs from 'node:fs'
import path from 'node:path'
import { digestFile } from '../util/digestFile.ts'
import { type Manifest, type ModelFile, manifestFingerprint } from './manifest.ts'

/** Present at its exact size. Cheap enough for every readiness question. */
export function fileComplete(file: string, bytes: number): boolean {
  try {
    return fs.statSync(file).size === bytes
  } catch {
    // What cannot be examined cannot be loaded either.
    return false
  }
}

export function manifestComplete(root: string, { files }: Manifest): boolean {
  return files.every(({ rel, bytes }) => fileComplete(path.join(root, rel), bytes))
}

export const sha256File = (file: string): Promise<string> => digestFile(file, 'sha256', 'hex')

/** Complete, and of the pinned content where a digest is pinned. */
export async function fileVerified(
  root: string,
  { rel, bytes, sha256 }: ModelFile,
): Promise<boolean> {
  const file = path.join(root, rel)
  if (!fileComplete(file, bytes)) return false
  if (sha256 === null) return true
  // An unreadable file is fetched again rather than trusted.
  return sha256 === (await sha256File(file).catch(() => null))
}

/** Whether the root's marker records a clean sweep of this very manifest. */
export function digestsVerified(root: string, { files, marker }: Manifest): boolean {
  try {
    return fs.readFileSync(path.join(root, marker), 'utf8').trim() === manifestFingerprint(files)
  } catch {
    // Without a marker the files are hashed again.
    return false
  }
}

/** Deletes the pinned files that fail their digest and returns them; marks a clean root. */
export async function verifyAndRepairRoot(root: string, manifest: Manifest): Promise<string[]> {
  const pinned = manifest.files.filter(({ sha256 }) => sha256 !== null)
  const removed: string[] = []
  for (const file of pinned) {
    const filePath = path.join(root, file.rel)
    if (!fs.existsSync(filePath) || (await fileVerified(root, file))) continue
    await fs.promises.rm(filePath, { force: true })
    removed.push(file.rel)
  }

  if (removed.length === 0 && pinned.length === manifest.files.length) {
    await fs.promises
      .writeFile(path.join(root, manifest.marker), manifestFingerprint(manifest.files))
      // A read-only root only means that the next start sweeps it again.
      .catch(() => {})
  }
  return removed
}

/** `verifyAndRepairRoot`, unless the marker shows that it has been done. */
export async function sweepOnce(root: string, manifest: Manifest): Promise<string[]> {
  return digestsVerified(root, manifest) ? [] : verifyAndRepairRoot(root, manifest)
}
