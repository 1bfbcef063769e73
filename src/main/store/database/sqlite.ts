import type Database from 'better-sqlite3'

export type Connection = Database.Database

/** Commits all of `work` or none. Inside another transaction it becomes a savepoint of that one. */
export function transact<T>(db: Connection, work: () => T): T {
  return db.transaction(work).immediate()
}

/**
 * For rows that can be made again: the commit does not wait for the disk. A power cut may take it
 * back whole, and harms no other commit. Not for use inside another transaction.
 */
export function transactUnsynced<T>(db: Connection, work: () => T): T {
  const level = db.pragma('synchronous', { simple: true })
  db.pragma('synchronous = NORMAL')
  try {
    return transact(db, work)
  } finally {
    db.pragma(`synchronous = ${level}`)
  }
}

/** Empty for a table that does not exist. */
export function columnNames(db: Connection, table: string): string[] {
  return db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table)
}

/** Adds the column unless the table has it, and tells whether it did. */
export function addColumn(db: Connection, table: string, column: string, type: string): boolean {
  if (columnNames(db, table).includes(column)) return false
  db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`)
  return true
}
