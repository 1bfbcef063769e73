import fs from 'node:fs'
import path from 'node:path'
import { RECORDING_RESCUED_MARK } from '@kelo/shared-types'
import { errorCode, errorMessage } from '../../shared/errors.ts'
import {
  PRIVATE_FILE_MODE,
  PRIVATE_FOLDER_MODE,
  renameWithRetry,
  replaceFile,
  writeFileAtomic,
} from '../util/atomicFile.ts'

/** The last resort for audio that could not become a meeting. Nothing ever purges this folder. */
export interface UnsavedRecordings {
  /** Moves a file there under its own name. If that fails, the file stays where it was. */
  move(file: string): Promise<void>
  /** Whether a move of this file has failed or is under way, so that it may be the only copy. */
  isAwaited(file: string): boolean
  /** For audio that exists in memory only. */
  write(name: string, bytes: Uint8Array): Promise<void>
}

export function createUnsavedRecordings(userDataDir: string): UnsavedRecordings {
  const folder = path.join(userDataDir, 'unsaved-recordings')
  const awaited = new Set<string>()

  async function placeFor(name: string): Promise<string> {
    await fs.promises.mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    return path.join(folder, name)
  }

  return {
    async move(file) {
      awaited.add(path.resolve(file))
      const target = await placeFor(path.basename(file))
      try {
        await renameWithRetry(file, target)
      } catch (error) {
        // The temporary folder often lies on another file system.
        if (errorCode(error) !== 'EXDEV') throw error
        await replaceFile(target, (tempPath) => fs.promises.copyFile(file, tempPath))
        await fs.promises.rm(file, { force: true })
      }
      awaited.delete(path.resolve(file))
    },

    isAwaited: (file) => awaited.has(path.resolve(file)),

    async write(name, bytes) {
      await writeFileAtomic(await placeFor(name), bytes, { mode: PRIVATE_FILE_MODE })
    },
  }
}

/** `cause`, marked so that the page can tell the user where the audio went. */
export function rescuedError(cause: unknown): Error {
  return new Error(`${errorMessage(cause)}${RECORDING_RESCUED_MARK}`, { cause })
}
