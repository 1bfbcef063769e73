/*
 * Decides whether the two required model groups are present, and fetches what is lacking. A group
 * whose marker matches its manifest is judged by file size alone, while files of the other group
 * are also hashed where a digest is pinned. After the install, sizes are checked across both
 * groups before either is swept.
 */
import path from 'node:path'
import { downloadWithRetry } from './download/downloadFile.ts'
import { DownloadError } from './download/failures.ts'
import { type ByteProgress, installFiles } from './download/installFiles.ts'
import type { DownloadSource } from './download/request.ts'
import type { Manifests, ModelFile } from './manifest.ts'
import {
  digestsVerified,
  fileComplete,
  fileVerified,
  manifestComplete,
  sweepOnce,
} from './verify.ts'

/** The models without which nothing can be recorded or imported. */
export type RequiredManifests = Pick<Manifests, 'asr' | 'diar'>

export function modelsReady(root: string, { asr, diar }: RequiredManifests): boolean {
  return manifestComplete(root, asr) && manifestComplete(root, diar)
}

interface RequiredDownload {
  source: DownloadSource
  manifests: RequiredManifests
  root: string
  onProgress: ByteProgress
  signal: AbortSignal
}

/** Resolves once every required file in `root` is verified, fetching those that are not. */
export async function downloadRequiredModels(download: RequiredDownload): Promise<void> {
  const { source, manifests, root, onProgress, signal } = download
  const groups = [manifests.asr, manifests.diar]
  const files = groups.flatMap((group) => group.files)
  // Holds the same objects as `files`, because `canKeep` looks them up by identity. A copied entry
  // would be hashed instead.
  const trusted = groups.flatMap((group) => (digestsVerified(root, group) ? group.files : []))

  async function canKeep(file: ModelFile): Promise<boolean> {
    signal.throwIfAborted()
    if (trusted.includes(file)) return fileComplete(path.join(root, file.rel), file.bytes)
    return fileVerified(root, file)
  }

  await installFiles({
    source,
    root,
    files,
    canKeep,
    download: downloadWithRetry,
    onProgress,
    signal,
  })
  // The sweep passes over absent files and could still mark the root clean, so completeness has to
  // be settled first.
  if (!modelsReady(root, manifests)) {
    throw new Error('Model files missing after download — asset layout may have changed.')
  }
  for (const group of groups) {
    signal.throwIfAborted()
    const removed = await sweepOnce(root, group)
    // The first group with removals ends the loop. Its bad files are already deleted, so a later
    // call cannot keep them.
    if (removed.length === 0) continue
    const message = `Model files failed verification after download: ${removed.join(', ')}`
    throw new DownloadError('MODEL_CHECKSUM', message)
  }
}
