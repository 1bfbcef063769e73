import { type Connection, transactUnsynced } from '../database/sqlite.ts'
import { IN_SCOPE, type Scope } from '../search/searchReads.ts'
import { segmentIdOfVectorKey, vectorKey } from '../tables/searchRows.ts'
import { describeRowShape, isPendingVecRow, type PendingVecRow } from './pendingRow.ts'

const VEC_K = 20

export interface VectorHit {
  segmentId: string
  meetingId: string
  /** Euclidean, between unit vectors: from 0 for the same direction to 2 for the opposite. */
  distance: number
}

type NearRow = [key: string, meetingId: string, distance: number]

/** The statements on `search_vec`. They can be prepared only once sqlite-vec has loaded. */
export function createVectorRows(db: Connection) {
  const countPending = db
    .prepare<[], number>('SELECT count(*) FROM search_rows WHERE has_vector = 0')
    .pluck()
  // The join order is fixed so that the rows come out of the indexes already in order; otherwise
  // each batch would sort every pending segment of the library.
  const pendingSegments = db.prepare<[number], Record<string, unknown>>(
    `SELECT g.id, g.meeting_id, g.text, m.project FROM meetings m
     CROSS JOIN search_rows r ON r.meeting_id = m.id AND r.has_vector = 0
     CROSS JOIN segments g ON g.meeting_id = r.meeting_id AND g.id = r.segment_id
     ORDER BY m.date DESC, m.time DESC, m.id DESC, r.fts_rowid LIMIT ?`,
  )
  const isUnchanged = db.prepare<[PendingVecRow]>(
    `SELECT 1 FROM segments g JOIN meetings m ON m.id = g.meeting_id
     WHERE g.id = @id AND g.meeting_id = @meeting_id AND g.text = @text AND m.project = @project`,
  )
  const deleteVec = db.prepare('DELETE FROM search_vec WHERE segment_id = ?')
  const insertPartition = db.prepare(
    'INSERT OR IGNORE INTO vector_partitions VALUES (?, hex(randomblob(16)))',
  )
  const insertVec = db.prepare(
    `INSERT INTO search_vec (segment_id, project, meeting_id, embedding)
     SELECT ?, partition, ?, ? FROM vector_partitions WHERE project = ?`,
  )
  const markEmbedded = db.prepare(
    'UPDATE search_rows SET has_vector = 1 WHERE meeting_id = ? AND segment_id = ?',
  )
  const knn = (filter: string) =>
    db
      .prepare<[Scope & { vector: Buffer }], NearRow>(
        `SELECT segment_id, meeting_id, distance FROM search_vec
         WHERE embedding MATCH @vector AND k = ${VEC_K} AND ${filter}
           AND project = (SELECT partition FROM vector_partitions WHERE project = @project)
         ORDER BY distance`,
      )
      .raw()
  const knnVec = knn('true')
  const knnVecByMeeting = knn(`meeting_id IN (SELECT m.id FROM meetings m WHERE ${IN_SCOPE})`)

  return {
    countPending: () => countPending.get() ?? 0,

    /** Newest meetings first, so that a fresh recording does not wait for an old archive. */
    pending(limit: number): PendingVecRow[] {
      return pendingSegments.all(limit).flatMap((row) => {
        if (isPendingVecRow(row)) return [row]
        console.warn(
          `Kelo: pendingVecSegments returned an unexpected row shape, skipped — ${describeRowShape(row)}`,
        )
        return []
      })
    },

    /** Writes nothing for a segment that was deleted, edited or moved since it was read. */
    writeIfUnchanged(row: PendingVecRow, vector: Float32Array): void {
      transactUnsynced(db, () => {
        if (!isUnchanged.get(row)) return
        const key = vectorKey(row.meeting_id, row.id)
        // The table has no upsert.
        deleteVec.run(key)
        insertPartition.run(row.project)
        insertVec.run(key, row.meeting_id, float32ToBlob(vector), row.project)
        markEmbedded.run(row.meeting_id, row.id)
      })
    },

    nearest(vector: Float32Array, scope: Scope): VectorHit[] {
      const search = scope.meetingId || scope.tags ? knnVecByMeeting : knnVec
      return search.all({ ...scope, vector: float32ToBlob(vector) }).map(toHit)
    },
  }
}

function toHit([key, meetingId, distance]: NearRow): VectorHit {
  return { segmentId: segmentIdOfVectorKey(key, meetingId), meetingId, distance }
}

function float32ToBlob(vector: Float32Array): Buffer {
  return Buffer.from(vector.buffer, vector.byteOffset, vector.byteLength)
}
