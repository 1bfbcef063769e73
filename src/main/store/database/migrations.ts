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
  14: replaceErasureMarks,
}

const NEWEST = Math.max(...Object.keys(STEPS).map(Number))

const FORMER_TRIGGERS =
  'meeting project chat calendar text name former_project chat_title calendar_name'.split(' ')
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
  vacuumOnce(db)
}

/**
 * The marks of what is due to be erased used to be a table with triggers in the file. Before these,
 * deleted text stayed in it.
 */
function replaceErasureMarks(db: Connection): void {
  const wasNeverErased = columnNames(db, 'due_erasures').length === 0
  if (wasNeverErased) db.exec("INSERT INTO meta (key, value) VALUES ('vacuum', 'due')")
  for (const name of FORMER_TRIGGERS) db.exec(`DROP TRIGGER IF EXISTS erase_${name}`)
  db.exec('DROP TABLE IF EXISTS due_erasures')
}

function vacuumOnce(db: Connection): void {
  if (!db.prepare("SELECT 1 FROM meta WHERE key = 'vacuum'").get()) return
  try {
    db.exec("VACUUM; DELETE FROM meta WHERE key = 'vacuum'")
  } catch (error) {
    // It takes as much room as the archive itself. The next start tries again.
    console.error('Kelo store: text that was deleted long ago is still in the archive', error)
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
