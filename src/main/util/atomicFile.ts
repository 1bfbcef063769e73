import fs from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import { errorCode } from '../../shared/errors.ts'

const RENAME_RETRY_CODES = new Set<string | undefined>(['EPERM', 'EBUSY', 'EACCES'])
const RENAME_ATTEMPTS = 3
const RENAME_RETRY_DELAY_MS = 50

export const PRIVATE_FILE_MODE = 0o600
export const PRIVATE_FOLDER_MODE = 0o700

/** Where a file is written before it takes its place. A crash can leave it there. */
export const tempPathOf = (target: string) => `${target}.tmp`

/** Windows refuses a rename while a virus scanner holds the file, so this tries again briefly. */
export async function renameWithRetry(from: string, to: string): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await fs.promises.rename(from, to)
    } catch (error) {
      if (!mayRetryRename(error, attempt)) throw error
      await delay(RENAME_RETRY_DELAY_MS)
    }
  }
}

function renameWithRetrySync(from: string, to: string): void {
  for (let attempt = 1; ; attempt += 1) {
    try {
      fs.renameSync(from, to)
      return
    } catch (error) {
      if (!mayRetryRename(error, attempt)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RENAME_RETRY_DELAY_MS)
    }
  }
}

function mayRetryRename(error: unknown, attempt: number): boolean {
  return attempt < RENAME_ATTEMPTS && RENAME_RETRY_CODES.has(errorCode(error))
}

/**
 * Has `write` fill a temporary file and moves that into place, so that `target` is always whole.
 * Writers of one target share the default temporary name: order them, or give each its own.
 */
export async function replaceFile(
  target: string,
  write: (tempPath: string) => Promise<unknown>,
  tempPath = tempPathOf(target),
): Promise<void> {
  try {
    await write(tempPath)
    await renameWithRetry(tempPath, target)
  } catch (error) {
    // The first failure is the one to report; a leftover is overwritten by the next write.
    await fs.promises.rm(tempPath, { force: true }).catch(() => {})
    throw error
  }
}

export function writeFileAtomic(
  target: string,
  data: string | Uint8Array,
  options: { mode?: number } = {},
): Promise<void> {
  return replaceFile(target, (tempPath) => fs.promises.writeFile(tempPath, data, options))
}

/** For small files whose read-modify-write must not be interleaved. Nothing is retried. */
export function writeFileAtomicSync(
  target: string,
  data: string | Uint8Array,
  options: { mode?: number } = {},
): void {
  const tempPath = tempPathOf(target)
  fs.writeFileSync(tempPath, data, options)
  fs.renameSync(tempPath, target)
}

/** Outlasts a passing lock, blocking the thread for up to 100 ms, and leaves no temporary file. */
export function replaceFileSync(target: string, data: Uint8Array): void {
  const tempPath = tempPathOf(target)
  try {
    fs.writeFileSync(tempPath, data)
    renameWithRetrySync(tempPath, target)
  } catch (error) {
    try {
      fs.rmSync(tempPath, { force: true })
    } catch {
      // The first failure is the one to report; a leftover is overwritten by the next write.
    }
    throw error
  }
}
