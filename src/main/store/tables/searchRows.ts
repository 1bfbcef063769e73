import { type Connection, transact } from '../database/sqlite.ts'
import { stemForIndex } from '../search/text/tokenize.ts'

type IndexedSegment = [id: string, speakerName: string, tc: string, text: string]

/** The key of a segment's row in `search_vec`. Segment ids alone repeat from meeting to meeting. */
export function vectorKey(meetingId: string, segmentId: string): string {
  return `${meetingId.length}:${meetingId}:${segmentId}`
}

export function segmentIdOfVectorKey(key: string, meetingId: string): string {
  return key.slice(vectorKey(meetingId, '').length)
}

/**
 * Keeps the full-text and vector tables, which no foreign key reaches, in step with the segments.
 * A meeting's rows are never patched: they all go, and the full-text ones are written again.
 * Vectors that went come back later, from the background indexer.
 */
export function createSearchRows(db: Connection, vecEnabled: boolean) {
  const segmentsToIndex = db
    .prepare<[string], IndexedSegment>(
      `SELECT g.id, coalesce(s.name, g.speaker_id), g.tc, g.text
       FROM segments g
       LEFT JOIN speakers s ON s.meeting_id = g.meeting_id AND s.id = g.speaker_id
       WHERE g.meeting_id = ? ORDER BY g.rowid`,
    )
    .raw()
  const insertFts = db.prepare(
    `INSERT INTO search_fts (meeting_id, speaker_name, tc, text, text_stem)
     VALUES (?, ?, ?, ?, ?)`,
  )
  const insertRow = db.prepare(
    'INSERT INTO search_rows (fts_rowid, meeting_id, segment_id, has_vector) VALUES (?, ?, ?, ?)',
  )
  const deleteFts = db.prepare(
    'DELETE FROM search_fts WHERE rowid IN (SELECT fts_rowid FROM search_rows WHERE meeting_id = ?)',
  )
  const deleteRows = db.prepare('DELETE FROM search_rows WHERE meeting_id = ?')
  const embedded = db
    .prepare<[string], [segmentId: string, saysTheSame: 0 | 1]>(
      `SELECT r.segment_id, g.text IS f.text FROM search_rows r
       JOIN search_fts f ON f.rowid = r.fts_rowid
       LEFT JOIN segments g ON g.meeting_id = r.meeting_id AND g.id = r.segment_id
       WHERE r.meeting_id = ? AND r.has_vector = 1`,
    )
    .raw()
  const deleteVec = vecEnabled && db.prepare('DELETE FROM search_vec WHERE segment_id = ?')
  const markStale = db.prepare('INSERT OR IGNORE INTO stale_vectors (meeting_id) VALUES (?)')

  /** Gives the segments whose vectors stay, if those may that still say the same. */
  function remove(meetingId: string, mayKeep = false): Set<string> {
    const kept = new Set<string>()
    for (const [segmentId, saysTheSame] of embedded.all(meetingId)) {
      if (!deleteVec) markStale.run(meetingId)
      else if (mayKeep && saysTheSame) kept.add(segmentId)
      else deleteVec.run(vectorKey(meetingId, segmentId))
    }
    deleteFts.run(meetingId)
    deleteRows.run(meetingId)
    return kept
  }

  function insert(meetingId: string, kept = new Set<string>()): void {
    for (const [id, speakerName, tc, text] of segmentsToIndex.all(meetingId)) {
      const row = insertFts.run(meetingId, speakerName, tc, text, stemForIndex(text))
      insertRow.run(row.lastInsertRowid, meetingId, id, kept.has(id) ? 1 : 0)
    }
  }

  return {
    /** Call inside the transaction that deletes the meeting. */
    remove: (meetingId: string) => remove(meetingId),

    /**
     * Call inside the transaction that changes the meeting's segments or speakers. A vector stands for
     * its segment's text alone, so a correction costs only those of the turns that it changes.
     */
    reindexTranscript: (meetingId: string) => insert(meetingId, remove(meetingId, true)),

    /** Call inside the transaction that adds the meeting or moves it to another project. */
    reindexFts: (meetingId: string) => insert(meetingId, remove(meetingId)),

    /** For a file whose search rows were written before `search_rows` kept track of them. */
    reindexLibrary(): void {
      db.exec('DELETE FROM search_fts')
      for (const id of db.prepare<[], string>('SELECT id FROM meetings').pluck().all()) {
        markStale.run(id)
        insert(id)
      }
    },

    /** Catches up on the deletions of launches on which sqlite-vec did not load. */
    dropStaleVectors(): void {
      if (!vecEnabled || !db.prepare('SELECT 1 FROM stale_vectors').get()) return
      transact(db, () => {
        db.exec(`
          DELETE FROM search_vec WHERE meeting_id IN (SELECT meeting_id FROM stale_vectors);
          DELETE FROM stale_vectors;`)
      })
    },
  }
}
