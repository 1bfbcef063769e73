import fs from 'node:fs'
import path from 'node:path'
import { onTestFinished } from 'vitest'
import {
  type MeetingStoreDbOptions,
  openMeetingStoreDb,
} from '../../../src/main/store/meetingStoreDb.ts'
import {
  openRealMeetingStore,
  type RealMeetingStoreOptions,
} from '../../../src/services/meetingFolder/realMeetingStore.ts'
import { tempDir } from '../tempDir.ts'

/** An index database that closes with the running unit test. Pass `dbDir` to reopen one. */
export function openTestDb(options: Partial<MeetingStoreDbOptions> = {}) {
  const db = openMeetingStoreDb({ dbDir: options.dbDir ?? tempDir(), ...options })
  onTestFinished(db.close)
  return db
}

/** A meeting folder store that closes with the running unit test. Pass `dbDir` to reopen one. */
export function openTestStore(options: Partial<RealMeetingStoreOptions> = {}) {
  const dbDir = options.dbDir ?? tempDir()
  const store = openRealMeetingStore({ dbDir, baseDir: path.join(dbDir, 'meetings'), ...options })
  onTestFinished(store.close)
  return store
}

/** Every file below `folder`, and every empty folder with a slash at its end. */
export function listTree(folder: string, prefix = ''): string[] {
  const entries = fs.readdirSync(folder, { withFileTypes: true })
  if (entries.length === 0 && prefix) return [prefix]
  return entries
    .flatMap((entry) =>
      entry.isDirectory()
        ? listTree(path.join(folder, entry.name), `${prefix}${entry.name}/`)
        : prefix + entry.name,
    )
    .sort()
}

/** A file to attach as a meeting's recording; the store never looks inside. */
export function audioSource(content = 'recording'): string {
  const file = path.join(tempDir(), 'source.wav')
  fs.writeFileSync(file, content, { mode: 0o644 })
  return file
}
