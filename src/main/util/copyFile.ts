import fs from 'node:fs'
import { PRIVATE_FILE_MODE } from './atomicFile.ts'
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
