import { stemFirstName } from '../search/text/tokenize.ts'
import { composeTexts } from '../tables/composedTexts.ts'
import { migrateEventCache } from './migrateEventCache.ts'
import { SEARCH_FTS_DDL } from './schema.ts'
import { addColumn, type Connection, columnNames, transact } from './sqlite.ts'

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

/**
 * Each step brings the layout to its number. A new file passes through all of them too. They run in
 * the order of their numbers, wherever they stand here, and no number can be given twice.
 */
const STEPS: Record<number, (db: Connection) => unknown> = {
  2: (db) => {
    resetFullText(db)
    addColumn(db, 'speakers', 'name_lc', 'TEXT')
    derive(db, 'speakers', 'name', 'name_lc', (name) => name.toLowerCase())
  },
  3: (db) => {
    resetFullText(db)
    addColumn(db, 'speakers', 'name_stem', 'TEXT')
    derive(db, 'speakers', 'name', 'name_stem', stemFirstName)
  },
  4: (db) => {
    addColumn(db, 'meetings', 'title_lc', 'TEXT')
    derive(db, 'meetings', 'title', 'title_lc', (title) => title.toLowerCase())
  },
  5: (db) => addColumn(db, 'agent_messages', 'attached_meetings_json', 'TEXT'),
  6: (db) => addColumn(db, 'agent_conversations', 'account_email', 'TEXT'),
  // 7 and 9 brought tables that are created at every open where they are missing.
  8: (db) => addColumn(db, 'meetings', 'started_at_utc', 'TEXT'),
  10: (db) => addColumn(db, 'meetings', 'notes', "TEXT NOT NULL DEFAULT '[]'"),
  11: (db) => addColumn(db, 'meetings', 'is_plain_text', 'INTEGER'),
  12: (db) =>
    db.exec(`
      CREATE TABLE vector_partitions (project TEXT PRIMARY KEY, partition TEXT NOT NULL);
      INSERT INTO vector_partitions SELECT DISTINCT project, project FROM meetings;`),
  13: composeTexts,
}

const NEWEST = Math.max(...Object.keys(STEPS).map(Number))

/** 0 for a file from before the schema had a version. */
function versionOf(db: Connection): number {
  if (columnNames(db, 'meta').length === 0) return 0
  return Number(
    db.prepare("SELECT value FROM meta WHERE key = 'schema_version'").pluck().get() ?? 0,
  )
}

/** Whether a newer Kelo has brought the file to a layout that this one does not know. */
export const isFromNewerVersion = (db: Connection) => versionOf(db) > NEWEST

/** Brings a file of any earlier version up to date. */
export function migrate(db: Connection): void {
  addUnversionedColumns(db)
  migrateEventCache(db)
  const setVersion = db.prepare(
    "INSERT OR REPLACE INTO meta (key, value) VALUES ('schema_version', ?)",
  )
  // An object gives its whole numbers in rising order.
  for (const [version, change] of Object.entries(STEPS)) {
    if (versionOf(db) >= Number(version)) continue
    // They commit together, so an interrupted step runs again as a whole.
    transact(db, () => {
      change(db)
      setVersion.run(version)
    })
  }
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
