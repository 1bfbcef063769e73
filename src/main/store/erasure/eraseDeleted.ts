import { type Connection, transactUnsynced } from '../database/sqlite.ts'

const PAGES_A_STEP = 16
/** Fills several pages of the full-text index. */
const FILLER = Array.from({ length: 3000 }, (_, n) => n.toString(36)).join(' ')

/**
 * Takes deleted words out of the archive's file, a few milliseconds a step. SQLite itself overwrites
 * a deleted row, but the full-text index only notes that it is gone, until a merge of all its parts
 * onto its topmost level. A run that is cut off, or that a deletion overtakes, leaves the rest due.
 */
export function* eraseDeleted(db: Connection): Generator<void, void> {
  const setErasedAt = db.prepare("UPDATE meta SET value = ? WHERE key = 'erased_at'")
  const insert = db.prepare('INSERT INTO search_fts (text) VALUES (?)')
  const remove = db.prepare('DELETE FROM search_fts WHERE rowid = ?')
  const merge = db.prepare("INSERT INTO search_fts (search_fts, rank) VALUES ('merge', ?)")
  const totalChanges = db.prepare<[], number>('SELECT total_changes()').pluck()

  /** Tells whether there was anything to merge. */
  function mergeSome(pages: number): boolean {
    const before = totalChanges.get() ?? 0
    transactUnsynced(db, () => merge.run(pages))
    return (totalChanges.get() ?? 0) - before > 1
  }

  // A deletion removes this record, also one that comes before the end.
  db.exec("INSERT OR IGNORE INTO meta (key, value) VALUES ('erased_at', '0')")
  // Parts on several levels are merged onto the topmost, but parts that all lie on one, as in a small
  // index, only onto the next. So this begins a merge, whose result lies higher, and adds a part below.
  // The filler is too long for that merge to end within its first page.
  transactUnsynced(db, () => {
    const { lastInsertRowid } = insert.run(FILLER)
    merge.run(-1)
    remove.run(lastInsertRowid)
  })
  yield
  // The minus has every part take part.
  for (let pages = -PAGES_A_STEP; mergeSome(pages); pages = PAGES_A_STEP) yield
  const isInUse = db.pragma('wal_checkpoint(TRUNCATE)', { simple: true })
  if (isInUse) throw new Error('Another program reads the archive')
  setErasedAt.run(String(Date.now()))
}
