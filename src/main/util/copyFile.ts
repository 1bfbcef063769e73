import fs from 'node:fs'
import { errorCode } from '../../shared/errors.ts'
import { PRIVATE_FILE_MODE, renameWithRetry, replaceFile } from './atomicFile.ts'
import { safeChmodSync } from './safeChmod.ts'

/** A loss of power can no longer take what was written to the file, so its source can be deleted. */
export async function syncFile(file: string): Promise<void> {
  const handle = await fs.promises.open(file, 'r+')
  await handle.sync().finally(() => handle.close())
}

/** A new, owner-only file that has reached the disk, so that the source can be deleted. */
export async function copyFile(source: string, target: string): Promise<void> {
  await fs.promises.copyFile(source, target, fs.constants.COPYFILE_EXCL)
  safeChmodSync(target, PRIVATE_FILE_MODE)
  await syncFile(target)
}

/** If it fails, the file stays where it was. */
export async function moveFile(file: string, target: string): Promise<void> {
  try {
    await renameWithRetry(file, target)
  } catch (error) {
    // The user may have linked either folder to another drive.
    if (errorCode(error) !== 'EXDEV') throw error
    await replaceFile(target, (tempPath) => copyFile(file, tempPath))
    // Windows refuses this for an open file, but what it holds has arrived.
    await fs.promises.rm(file, { force: true }).catch(() => {})
  }
}
