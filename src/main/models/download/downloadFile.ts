import { createHash } from 'node:crypto'
import fs from 'node:fs/promises'
import path from 'node:path'
import { replaceFile } from '../../util/atomicFile.ts'
import { DownloadError, isNetworkError } from './failures.ts'
import { type DownloadSource, requestBody } from './request.ts'

const FILE_ATTEMPTS = 3
const RETRY_DELAY_STEP_MS = 1000

export interface Content {
  bytes: number
  sha256: string
}

export interface Transfer {
  source: DownloadSource
  url: string
  /** Its folder must exist. */
  dest: string
  /** Throws to keep what arrived from taking the final name. */
  check(content: Content): void
  /** Called for every chunk, with the bytes of this attempt so far. */
  onBytes?(received: number): void
  signal?: AbortSignal
}

export function assertDigest(url: string, expected: string, actual: string): void {
  if (actual === expected) return
  throw new DownloadError(
    'MODEL_CHECKSUM',
    `Checksum mismatch for ${url}: expected sha256 ${expected}, got ${actual}`,
  )
}

/** Fetches one file, hashing it as it streams past. A failure leaves no ".part" file. */
export async function downloadFile(transfer: Transfer): Promise<void> {
  const { dest, check } = transfer
  await replaceFile(dest, async (part) => check(await receive(transfer, part)), `${dest}.part`)
}

async function receive({ source, url, onBytes, signal }: Transfer, part: string): Promise<Content> {
  const hash = createHash('sha256')
  let bytes = 0
  const file = await fs.open(part, 'w')
  try {
    for await (const chunk of requestBody(source, url, signal)) {
      bytes += chunk.length
      hash.update(chunk)
      onBytes?.(bytes)
      await file.writeFile(chunk)
    }
  } finally {
    await file.close()
  }
  return { bytes, sha256: hash.digest('hex') }
}

/** `downloadFile`, tried again from the first byte when the network fails. */
export async function downloadWithRetry(transfer: Transfer): Promise<void> {
  const { dest, signal } = transfer
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await downloadFile(transfer)
    } catch (error) {
      if (signal?.aborted || attempt === FILE_ATTEMPTS || !isNetworkError(error)) throw error
      console.warn(
        `Kelo: model file download attempt ${attempt} failed, retrying (${path.basename(dest)}):`,
        error,
      )
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_STEP_MS * attempt).unref())
      if (signal?.aborted) throw error
    }
  }
}
