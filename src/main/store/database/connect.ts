import fs from 'node:fs'
import path from 'node:path'
import Database from 'better-sqlite3'
import { getLoadablePath } from 'sqlite-vec'
import { errorCode } from '../../../shared/errors.ts'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE } from '../../util/atomicFile.ts'
import { safeChmodSync } from '../../util/safeChmod.ts'
import { isFromNewerVersion, migrate } from './migrations.ts'
import { SCHEMA, SEARCH_VEC_DDL } from './schema.ts'
import type { Connection } from './sqlite.ts'

/** Holds the pages that a search for a common word reads in a library of 2,000 meetings. */
const PAGE_CACHE_KIB = 48 * 1024

/**
 * An edit rather waits than fails while another program uses the file. After 20 seconds without an
 * answer, opening Kelo again would take this process for dead and end it.
 */
const LOCK_PATIENCE_MS = 10_000

/** The index database is damaged, or a newer Kelo has changed its layout. */
export class ArchiveUnreadableError extends Error {
  override readonly name = 'ArchiveUnreadableError'
  readonly file: string

  constructor(file: string, cause: unknown) {
    super(`Kelo store: ${file} cannot be read`, { cause })
    this.file = file
  }
}

/** For whatever reads the database while it is being opened. Other failures pass as they are. */
export function nameDamage(db: Connection, error: unknown): unknown {
  const isDamage = /^SQLITE_(CORRUPT|NOTADB)/.test(errorCode(error) ?? '')
  return isDamage ? new ArchiveUnreadableError(db.name, error) : error
}

/**
 * Visits each table, since a sound header alone would make a damaged archive look empty. A connection
 * that only reads also leaves what a crash kept out of the file where it is.
 */
function assertReadable(file: string): void {
  const db = new Database(file, { readonly: true })
  try {
    const tables = db
      .prepare<[], string>(
        "SELECT name FROM sqlite_master WHERE type = 'table' AND sql NOT LIKE 'CREATE VIRTUAL%'",
      )
      .pluck()
      .all()
    for (const table of tables) {
      // The search's tables are the bulk of the file, and can be made again from the others.
      const isDerived = table.startsWith('search_')
      const visit = isDerived ? `* FROM "${table}" LIMIT 1` : `count(*) FROM "${table}" NOT INDEXED`
      db.prepare(`SELECT ${visit}`).get()
    }
    if (isFromNewerVersion(db)) {
      throw new ArchiveUnreadableError(file, new Error('A newer Kelo has changed its layout'))
    }
  } catch (error) {
    const failure = nameDamage(db, error)
    // Any other is better told by the connection that is about to be opened.
    if (failure instanceof ArchiveUnreadableError) throw failure
  } finally {
    db.close()
  }
}

/** Opens `index.db` in `dbDir`. What this creates is owner-only; what exists keeps its mode. */
export function connect(dbDir: string): Connection {
  fs.mkdirSync(dbDir, { recursive: true, mode: PRIVATE_FOLDER_MODE })
  const file = path.join(dbDir, 'index.db')
  const isNew = !fs.existsSync(file)
  if (!isNew) assertReadable(file)
  const db = new Database(file, { timeout: LOCK_PATIENCE_MS })
  // Before the first write, since SQLite gives its companion files the mode of this one.
  if (isNew) safeChmodSync(file, PRIVATE_FILE_MODE)
  db.pragma(`cache_size = -${PAGE_CACHE_KIB}`)
  db.pragma('secure_delete = ON')
  return db
}

/** Closes the file as it is. The last connection would first write the latest commits into it. */
export function closeUntouched(db: Connection): void {
  const last = new Database(db.name, { readonly: true })
  try {
    last.pragma('schema_version')
  } finally {
    db.close()
    last.close()
  }
}

/** Whether the vector table can be used. Everything else works without it. */
export function loadVectorExtension(db: Connection): boolean {
  try {
    // A packaged app keeps native libraries beside its archive, where the system can load them.
    db.loadExtension(getLoadablePath().replace(/app\.asar(?=[\\/])/, 'app.asar.unpacked'))
    db.exec(SEARCH_VEC_DDL)
    return true
  } catch (error) {
    console.warn('Kelo: sqlite-vec unavailable, agent search falls back to lexical legs', error)
    return false
  }
}

export function bringUpToDate(db: Connection): void {
  db.exec(SCHEMA)
  migrate(db)
  resetRunning(db, 'diarization_status', 'Kelo: diarization startup recovery failed')
  resetRunning(db, 'transcript_status', 'Kelo: transcription startup recovery failed')
  // A savepoint would write every page that it may have to take back into a temporary file. The
  // migration may copy the whole archive, which is better kept on the disk.
  db.pragma('temp_store = MEMORY')
}

/** No job outlives the process, so one that is still marked as running was cut off. */
function resetRunning(db: Connection, column: string, failure: string): void {
  try {
    db.exec(`UPDATE meetings SET ${column} = 'none' WHERE ${column} = 'running'`)
  } catch (error) {
    if (nameDamage(db, error) !== error) throw error
    // A meeting that looks busy is no reason to keep the user out of the archive.
    console.error(failure, error)
  }
}
