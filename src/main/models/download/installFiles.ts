import fs from 'node:fs/promises'
import path from 'node:path'
import { type ModelFile, totalBytes } from '../manifest.ts'
import { fileComplete } from '../verify.ts'
import { assertDigest, type Transfer } from './downloadFile.ts'
import { DownloadError } from './failures.ts'
import type { DownloadSource } from './request.ts'

export type ByteProgress = (received: number, total: number) => void

interface Install {
  source: DownloadSource
  root: string
  files: readonly ModelFile[]
  /** Whether the file on disk can stay. */
  canKeep(file: ModelFile): Promise<boolean>
  download(transfer: Transfer): Promise<void>
  /** Counts all files together; called for every chunk and for every file that stays. */
  onProgress?: ByteProgress
  signal?: AbortSignal
}

/** Puts the files into `root` one after the other, and stops at the first failure. */
export async function installFiles(install: Install): Promise<void> {
  const { root, files, canKeep, onProgress } = install
  for (const file of files) {
    // Better to refuse now than after hundreds of megabytes of the other files.
    if (!fileComplete(path.join(root, file.rel), file.bytes)) requirePin(file)
  }

  const total = totalBytes(files)
  let done = 0
  const onBytes = (received: number) => onProgress?.(done + received, total)
  for (const file of files) {
    if (await canKeep(file)) onBytes(file.bytes)
    else await fetchAnew(install, file, onBytes)
    done += file.bytes
  }
}

async function fetchAnew(
  { source, root, download, signal }: Install,
  file: ModelFile,
  onBytes: (received: number) => void,
): Promise<void> {
  const { url, sha256 } = requirePin(file)
  const dest = path.join(root, file.rel)
  await fs.mkdir(path.dirname(dest), { recursive: true })
  await fs.rm(dest, { force: true })
  const check: Transfer['check'] = (content) => assertDigest(url, sha256, content.sha256)
  const count = (received: number) => {
    // A body that goes on and on would fill the disk before its digest is ever taken.
    if (received > file.bytes) throw new DownloadError('MODEL_CHECKSUM', `Too many bytes: ${url}`)
    onBytes(received)
  }
  await download({ source, url, dest, check, onBytes: count, signal })
}

function requirePin({ url, sha256, rel }: ModelFile): { url: string; sha256: string } {
  if (url !== null && sha256 !== null) return { url, sha256 }
  throw new DownloadError('MODEL_REFUSED', `Refusing to download an unpinned model file: ${rel}`)
}
