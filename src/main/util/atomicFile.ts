import { randomBytes } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { errorCode } from '../../shared/errors.ts'

const RENAME_RETRY_CODES = new Set<string | undefined>(['EPERM', 'EBUSY', 'EACCES'])
const RENAME_ATTEMPTS = 3
const RENAME_RETRY_DELAY_MS = 50

export const PRIVATE_FILE_MODE = 0o600
export const PRIVATE_FOLDER_MODE = 0o700

/** Ours alone: a user's own file may well be named like a target, with ".tmp" at its end. */
const TEMP_ENDING = /^\.[0-9a-f]{16}\.tmp$/

/**
 * Where a file is written before it takes its place. Nobody who can write to the folder foresees the
 * name and puts a link there, which would lead the write to another file.
 */
export const tempPathOf = (target: string) => `${target}.${randomBytes(8).toString('hex')}.tmp`

function leftoversAmong(names: string[], target: string): string[] {
  const base = path.basename(target)
  return names
    .filter((name) => name.startsWith(base) && TEMP_ENDING.test(name.slice(base.length)))
    .map((name) => path.join(path.dirname(target), name))
}

/** Removes what a crash has left of earlier writes. No other may be under way. */
export async function removeTempFiles(target: string): Promise<void> {
  const names = await fs.promises.readdir(path.dirname(target)).catch(() => [])
  for (const file of leftoversAmong(names, target)) {
    await fs.promises.rm(file, { recursive: true, force: true })
  }
}

function removeTempFilesSync(target: string): void {
  for (const file of leftoversAmong(fs.readdirSync(path.dirname(target)), target)) {
    fs.rmSync(file, { force: true })
  }
}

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
 * Has `write` create and fill a temporary file and moves that into place, so that `target` is always
 * whole. Order the writers of one target: each clears away what it takes for a leftover.
 */
export async function replaceFile(
  target: string,
  write: (tempPath: string) => Promise<unknown>,
  tempPath = tempPathOf(target),
): Promise<void> {
  await removeTempFiles(target)
  try {
    await write(tempPath)
    await renameWithRetry(tempPath, target)
  } catch (error) {
    // The first failure is the one to report; the next write removes a leftover.
    await fs.promises.rm(tempPath, { force: true }).catch(() => {})
    throw error
  }
}

interface WriteOptions {
  mode?: number
  /** The file has reached the disk before it takes its place, so a loss of power cannot empty it. */
  flush?: boolean
}

export function writeFileAtomic(
  target: string,
  data: string | Uint8Array | Uint8Array[],
  options: WriteOptions = {},
): Promise<void> {
  return replaceFile(target, (tempPath) =>
    fs.promises.writeFile(tempPath, data, { ...options, flag: 'wx' }),
  )
}

/**
 * For small files whose read-modify-write must not be interleaved. It outlasts a passing lock, which
 * can block the thread for 100 ms.
 */
export function writeFileAtomicSync(
  target: string,
  data: string | Uint8Array,
  options: WriteOptions = {},
): void {
  removeTempFilesSync(target)
  const tempPath = tempPathOf(target)
  try {
    fs.writeFileSync(tempPath, data, { ...options, flag: 'wx' })
    renameWithRetrySync(tempPath, target)
  } catch (error) {
    try {
      fs.rmSync(tempPath, { force: true })
    } catch {
      // The first failure is the one to report; the next write removes a leftover.
    }
    throw error
  }
}
