import fs from 'node:fs'
import Database from 'better-sqlite3'
import { type Connection, transact } from '../database/sqlite.ts'
import { erasePages, MAX_PAGES } from './erasePages.ts'
import { mergeFullText } from './mergeFullText.ts'
import { inTurn } from './turns.ts'

/** 1 MiB, which takes a few milliseconds. */
const PAGES_A_TURN = 256

/**
 * In a damaged file, what counts as unused may be all that is left of something. Only a check of the
 * whole file finds a page that is in use although it counts as free.
 */
function assertSound(db: Connection): void {
  const findings = db.prepare<[], string>('PRAGMA quick_check').pluck().all()
  // Words that the full-text index has wrong, as after a change to its tokenizer, endanger nothing.
  const isHarmless = (finding: string) => /^(ok$|malformed inverted index for FTS5)/.test(finding)
  if (!findings.every(isHarmless)) throw new Error('Kelo store: the archive is damaged')
}

/**
 * Moves every commit into the file itself, and leaves nothing of them beside it. Tells whether it
 * could: the application does the same after many edits, and only one may at a time.
 */
function emptyWal(db: Connection): boolean {
  // Lets others write while it works, so that the second has next to nothing left to do.
  if (db.pragma('wal_checkpoint(PASSIVE)', { simple: true })) return false
  const isBusy = db.pragma('wal_checkpoint(TRUNCATE)', { simple: true })
  if (isBusy) throw new Error('Kelo store: the archive is busy')
  return true
}

/** SQLite itself leaves a copy of a row behind now and then as it moves rows between pages. */
async function eraseUnusedBytes(db: Connection): Promise<void> {
  // Never closed, since POSIX would then drop the locks that this process holds on the file.
  const fd = fs.openSync(db.name, 'r+')
  const pageCount = () => Math.min(Number(db.pragma('page_count', { simple: true })), MAX_PAGES)

  function eraseSome(first: number): boolean {
    if (!emptyWal(db)) return false
    return transact(db, () => {
      const hasNewCommits = fs.statSync(`${db.name}-wal`).size > 0
      if (hasNewCommits) return false
      if (erasePages(fd, first, PAGES_A_TURN)) {
        // Any commit makes other connections read again what they hold, with its old bytes.
        const version = Number(db.pragma('user_version', { simple: true }))
        db.pragma(`user_version = ${version + 1}`)
      }
      return true
    })
  }

  for (let first = 1; first <= pageCount(); ) {
    if (await inTurn(() => eraseSome(first))) first += PAGES_A_TURN
  }
}

/**
 * Makes deleted text unreadable in the index database, beside the connection that the application
 * works with. It may be killed at any moment, and then starts again with what is still due.
 */
export async function eraseDeleted(file: string): Promise<void> {
  const db = new Database(file, { fileMustExist: true })
  db.pragma('secure_delete = ON')
  assertSound(db)
  const lastId = db.prepare<[], number>('SELECT max(id) FROM due_erasures').pluck().get()

  await mergeFullText(db)
  await eraseUnusedBytes(db)
  // A change of the meantime has a later id, and stays due.
  db.prepare('DELETE FROM due_erasures WHERE id <= ?').run(lastId)
  while (!(await inTurn(() => emptyWal(db))));
  db.close()
}
