import fs from 'node:fs'
import { PRIVATE_FILE_MODE } from './atomicFile.ts'
import { safeChmodSync } from './safeChmod.ts'

/** A new, owner-only file that has reached the disk, so that the source can be deleted. */
export async function copyFile(source: string, target: string): Promise<void> {
  await fs.promises.copyFile(source, target, fs.constants.COPYFILE_EXCL)
  safeChmodSync(target, PRIVATE_FILE_MODE)
  const copy = await fs.promises.open(target, 'r+')
  await copy.sync().finally(() => copy.close())
}
