import fs from 'node:fs'
import path from 'node:path'
import { errorCode } from '../../shared/errors.ts'
import {
  PRIVATE_FILE_MODE,
  PRIVATE_FOLDER_MODE,
  renameWithRetry,
  replaceFile,
  writeFileAtomic,
} from '../util/atomicFile.ts'
import { copyFile } from '../util/copyFile.ts'

/** A long track comes in parts, which one buffer could not hold. */
export type TrackBytes = Uint8Array | Uint8Array[]

/** The last resort for audio that could not become a meeting. Nothing ever purges this folder. */
export interface UnsavedRecordings {
  /** Moves a file there under its own name. If that fails, the file stays where it was. */
  move(file: string): Promise<void>
  /** For what exists in memory only. */
  write(name: string, content: string | TrackBytes): Promise<void>
}

export function createUnsavedRecordings(userDataDir: string): UnsavedRecordings {
  const folder = path.join(userDataDir, 'unsaved-recordings')

  async function placeFor(name: string): Promise<string> {
    await fs.promises.mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    return path.join(folder, name)
  }

  return {
    async move(file) {
      const target = await placeFor(path.basename(file))
      try {
        await renameWithRetry(file, target)
      } catch (error) {
        // The user may have linked either folder to another drive.
        if (errorCode(error) !== 'EXDEV') throw error
        await replaceFile(target, (tempPath) => copyFile(file, tempPath))
        // Windows refuses this for an open file, but the audio is here, and the user is to be told.
        await fs.promises.rm(file, { force: true }).catch(() => {})
      }
    },

    async write(name, content) {
      await writeFileAtomic(await placeFor(name), content, { mode: PRIVATE_FILE_MODE })
    },
  }
}
