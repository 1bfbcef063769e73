import path from 'node:path'
import { writeFileAtomic } from '../../util/atomicFile.ts'

export interface FileDelivery {
  /** Replaces an earlier file of that name, but only once the new one is whole. */
  saveTranscript(fileName: string, content: string): Promise<void>
  /** Takes a file that was written elsewhere for the last saved one. */
  remember(filePath: string): void
  lastPath(): string | undefined
}

/** Saves into the Downloads folder without a dialog. The folder itself is never created. */
export function createFileDelivery(downloadsDir: () => string): FileDelivery {
  let lastPath: string | undefined

  return {
    async saveTranscript(fileName, content) {
      const target = path.join(downloadsDir(), fileName)
      // The target's name can be guessed, and a link planted there. A rename does not follow it.
      await writeFileAtomic(target, content)
      lastPath = target
    },
    remember(filePath) {
      lastPath = filePath
    },
    lastPath: () => lastPath,
  }
}
