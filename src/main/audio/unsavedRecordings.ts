import fs from 'node:fs'
import path from 'node:path'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE, writeFileAtomic } from '../util/atomicFile.ts'
import { moveFile } from '../util/copyFile.ts'

/** A long track comes in parts, which one buffer could not hold. */
export type TrackBytes = Uint8Array | Uint8Array[]

export type UnsavedRecordings = ReturnType<typeof createUnsavedRecordings>

/** The last resort for audio that could not become a meeting. Nothing ever purges this folder. */
export function createUnsavedRecordings(userDataDir: string) {
  const folder = path.join(userDataDir, 'unsaved-recordings')

  async function placeFor(name: string): Promise<string> {
    await fs.promises.mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    return path.join(folder, name)
  }

  return {
    /** Moves a file there under its own name. If that fails, the file stays where it was. */
    move: async (file: string) => moveFile(file, await placeFor(path.basename(file))),

    /** For what exists in memory only. */
    write: async (name: string, content: string | TrackBytes) =>
      writeFileAtomic(await placeFor(name), content, { mode: PRIVATE_FILE_MODE, flush: true }),
  }
}
