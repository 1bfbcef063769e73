import path from 'node:path'
import { writeFileAtomic } from '../../util/atomicFile.ts'

export type FileDelivery = ReturnType<typeof createFileDelivery>

/** Saves into a folder, such as Downloads, without a dialog. The folder itself is never created. */
export function createFileDelivery(folder: () => string) {
  let lastPath: string | undefined

  return {
    /** Replaces an earlier file of that name, but only once the new one is whole. */
    async saveTranscript(fileName: string, content: string): Promise<void> {
      const target = path.join(folder(), fileName)
      // The target's name can be guessed, and a link planted there. A rename does not follow it.
      await writeFileAtomic(target, content)
      lastPath = target
    },
    lastPath: () => lastPath,
  }
}
