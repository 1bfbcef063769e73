import type { Meeting } from '@kelo/shared-types'
import { BOOKKEEPING_SCHEMA, ERASURE_TRIGGERS } from '../database/schema.ts'
import { type Connection, columnNames, transact } from '../database/sqlite.ts'
import { createDueWrites } from './dueWrites.ts'
import { createFolders } from './folders.ts'
import { createMeetingReads } from './meetingReads.ts'
import { createSearchRows } from './searchRows.ts'
import { createTagRows } from './tagRows.ts'
import { createTranscriptRows } from './transcriptRows.ts'

export type Tables = ReturnType<typeof openTables>

/** Creates the tables that have no version where they are missing, and fills the search's. */
export function completeTables(db: Connection): void {
  transact(db, () => {
    const isUntracked = columnNames(db, 'search_rows').length === 0
    db.exec(BOOKKEEPING_SCHEMA)
    if (isUntracked) createSearchRows(db, false).reindexLibrary()
  })
}

/** Prepares the row-level access that the store's operations share, and completes derived rows. */
export function openTables(db: Connection, vecEnabled: boolean) {
  completeTables(db)
  db.exec(ERASURE_TRIGGERS)
  const searchRows = createSearchRows(db, vecEnabled)
  searchRows.dropStaleVectors()

  const tagRows = createTagRows(db)
  tagRows.backfillTags()

  const meetings = createMeetingReads(db)
  return {
    db,
    meetings,
    searchRows,
    tagRows,
    transcriptRows: createTranscriptRows(db),
    folders: createFolders(db),
    dueWrites: createDueWrites(db),

    /** Changes one meeting in one transaction and reads it back. A missing meeting is an error. */
    change(meetingId: string, write: () => unknown): Meeting {
      return transact(db, () => {
        write()
        return meetings.require(meetingId)
      })
    },
  }
}
