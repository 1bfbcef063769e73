import fs from 'node:fs'
import path from 'node:path'
import { errorCode } from '../../shared/errors.ts'
import { importsTempDir } from './decodeMedia.ts'
import { recordingsTempDir } from './recordingSession.ts'
import type { UnsavedRecordings } from './unsavedRecordings.ts'

/** Never rejects: one stubborn file holds up neither the others nor the start. */
async function forEachFile(folder: string, settle: (file: string) => Promise<void>): Promise<void> {
  const report = (error: unknown) =>
    console.error(`Kelo: could not clear audio of an earlier run (${errorCode(error)})`)

  if (!fs.existsSync(folder)) return
  const entries = await fs.promises.readdir(folder, { withFileTypes: true }).catch(report)
  for (const entry of entries ?? []) {
    if (entry.isFile()) await settle(path.join(folder, entry.name)).catch(report)
  }
}

/**
 * Clears the temporary audio of an earlier run, before this one makes any. Every quit purges the
 * recordings, so one that is still there was cut off by a crash or spared, and may be the only
 * copy. An import has its source file.
 */
export async function settleLeftoverAudio(
  systemTempDir: string,
  unsavedRecordings: UnsavedRecordings,
) {
  await forEachFile(recordingsTempDir(systemTempDir), async (file) => {
    await unsavedRecordings.move(file)
    console.warn('Kelo: moved a recording of an interrupted run to unsaved-recordings')
  })
  await forEachFile(importsTempDir(systemTempDir), (file) => fs.promises.rm(file))
}

/** Spares the recordings that could not be rescued, for the next start to try again. */
export function purgeRecordings(
  systemTempDir: string,
  { isAwaited }: Pick<UnsavedRecordings, 'isAwaited'>,
): void {
  const folder = recordingsTempDir(systemTempDir)
  if (!fs.existsSync(folder)) return
  const files = fs.readdirSync(folder).map((name) => path.join(folder, name))
  const unwanted = files.some(isAwaited) ? files.filter((file) => !isAwaited(file)) : [folder]
  for (const target of unwanted) fs.rmSync(target, { recursive: true, force: true })
}
