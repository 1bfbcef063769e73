import { stemFirstName } from '../search/text/tokenize.ts'
import { migrateEventCache } from './migrateEventCache.ts'
import { SEARCH_FTS_DDL } from './schema.ts'
import { addColumn, type Connection, transact } from './sqlite.ts'

/** Columns from before the schema had a version; only their presence tells a file's age. */
const UNVERSIONED_COLUMNS = {
  folder: 'TEXT',
  diarization_status: 'TEXT',
  participant_count: 'INTEGER',
  kind: 'TEXT',
  transcript_status: 'TEXT',
  last_shared_at: 'TEXT',
  last_shared_count: 'INTEGER',
}

/** Brings a file of any earlier version up to date. A new file passes through every step too. */
export function migrate(db: Connection): void {
  addUnversionedColumns(db)

  step(db, 2, () => {
    resetFullText(db)
    addColumn(db, 'speakers', 'name_lc', 'TEXT')
    derive(db, 'speakers', 'name', 'name_lc', (name) => name.toLowerCase())
  })
  step(db, 3, () => {
    resetFullText(db)
    addColumn(db, 'speakers', 'name_stem', 'TEXT')
    derive(db, 'speakers', 'name', 'name_stem', stemFirstName)
  })
  step(db, 4, () => {
    addColumn(db, 'meetings', 'title_lc', 'TEXT')
    derive(db, 'meetings', 'title', 'title_lc', (title) => title.toLowerCase())
  })
  step(db, 5, () => addColumn(db, 'agent_messages', 'attached_meetings_json', 'TEXT'))
  step(db, 6, () => addColumn(db, 'agent_conversations', 'account_email', 'TEXT'))
  // Brought the vector table, which is created at every open on which sqlite-vec loads.
  step(db, 7)
  step(db, 8, () => addColumn(db, 'meetings', 'started_at_utc', 'TEXT'))
  migrateEventCache(db)
  step(db, 9)
  step(db, 10, () => addColumn(db, 'meetings', 'notes', "TEXT NOT NULL DEFAULT '[]'"))
  step(db, 11, () => addColumn(db, 'meetings', 'is_plain_text', 'INTEGER'))
  step(db, 12, () => {
    db.exec(`
      CREATE TABLE vector_partitions (project TEXT PRIMARY KEY, partition TEXT NOT NULL);
      INSERT INTO vector_partitions SELECT DISTINCT project, project FROM meetings;`)
  })
  // Step 13 needs the finished tables, and lies in `composedTexts.ts`.
}

/** A step commits together with its number, so an interrupted one runs again as a whole. */
export function step(db: Connection, version: number, change?: () => unknown): void {
  const recorded = db.prepare("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get()
  if (Number(recorded) >= version) return
  transact(db, () => {
    change?.()
    db.prepare("INSERT OR REPLACE INTO meta (key, value) VALUES ('schema_version', ?)").run(
      String(version),
    )
  })
}

function addUnversionedColumns(db: Connection): void {
  for (const [column, type] of Object.entries(UNVERSIONED_COLUMNS)) {
    const added = addColumn(db, 'meetings', column, type)
    if (added && column === 'diarization_status') {
      db.exec("UPDATE meetings SET diarization_status = 'done'")
    }
  }
}

/** Without `search_rows`, the store indexes every transcript anew before the open ends. */
function resetFullText(db: Connection): void {
  db.exec(`DROP TABLE IF EXISTS search_rows; DROP TABLE search_fts; ${SEARCH_FTS_DDL}`)
}

/** Fills `target` in every row with what `compute` makes of `source`. */
function derive(
  db: Connection,
  table: string,
  source: string,
  target: string,
  compute: (text: string) => string,
): void {
  const select = db.prepare<[], [number, string]>(`SELECT rowid, ${source} FROM ${table}`)
  const update = db.prepare(`UPDATE ${table} SET ${target} = ? WHERE rowid = ?`)
  for (const [rowid, text] of select.raw().all()) update.run(compute(text), rowid)
}
