/*
 * Deletes a fixed list of obsolete files and then their folder, if nothing else is in it. Each
 * step runs inside `reportingFailure`, so one that fails neither stops the next nor reaches the
 * caller.
 */
import fs from 'node:fs/promises'
import path from 'node:path'
import { errorCode } from '../../shared/errors.ts'
import { isInsideRoot } from '../util/isInsideRoot.ts'
import { OBSOLETE_DIAR_REL_PATHS, OBSOLETE_PYANNOTE_DIR } from './layout.ts'

/**
 * Already gone, still holding other files, or a file where a folder was expected.
 */
const EXPECTED_CODES = new Set(['ENOENT', 'ENOTEMPTY', 'ENOTDIR'])

/** Removes what the earlier diarizer left behind. Follows no link out of `root`; never fails. */
export async function cleanupObsoleteFiles(root: string): Promise<void> {
  await reportingFailure(root, async () => {
    const realRoot = await fs.realpath(root)
    // Resolves the parent, not the target: `lstat` has ruled out a link at the end of the path,
    // but one further up could still lead elsewhere.
    const isInside = async (target: string) =>
      isInsideRoot(realRoot, await fs.realpath(path.dirname(target)))

    for (const rel of OBSOLETE_DIAR_REL_PATHS) {
      await reportingFailure(path.join(root, rel), async (file) => {
        if ((await fs.lstat(file)).isFile() && (await isInside(file))) await fs.unlink(file)
      })
    }
    await reportingFailure(path.join(root, OBSOLETE_PYANNOTE_DIR), async (folder) => {
      if ((await fs.lstat(folder)).isDirectory() && (await isInside(folder))) await fs.rmdir(folder)
    })
  })
}

async function reportingFailure(target: string, act: (target: string) => Promise<void>) {
  try {
    await act(target)
  } catch (error) {
    // A leftover costs disk space and nothing else.
    const code = errorCode(error) ?? 'unknown'
    if (!EXPECTED_CODES.has(code)) {
      console.warn(`Kelo: obsolete model cleanup failed for ${path.basename(target)} (${code})`)
    }
  }
}
