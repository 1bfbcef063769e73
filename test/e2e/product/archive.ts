/*
 * Opens an installation's `index.db` read-only and gathers the rows of three checks into one list,
 * which is empty when none of them finds a fault.
 */
import path from 'node:path'
import Database from 'better-sqlite3'
import { getLoadablePath } from 'sqlite-vec'
import type { Installation } from '../support/kelo.ts'

/** What SQLite finds wrong with the index, and the segments that no search would find. */
export function indexFaults({ userData }: Installation): unknown[] {
  const db = new Database(path.join(userData, 'index.db'), { readonly: true })
  try {
    // Comes before the queries, since SQLite can read a virtual table only once its module is
    // loaded.
    db.loadExtension(getLoadablePath())
    return [
      "SELECT * FROM pragma_integrity_check WHERE integrity_check != 'ok'",
      'SELECT * FROM pragma_foreign_key_check',
      `SELECT meeting_id, id FROM segments
       EXCEPT SELECT r.meeting_id, r.segment_id FROM search_rows r
         JOIN search_fts f ON f.rowid = r.fts_rowid
         JOIN meetings m ON m.id = r.meeting_id`,
    ].flatMap((sql) => db.prepare(sql).all())
  } finally {
    db.close()
  }
}
