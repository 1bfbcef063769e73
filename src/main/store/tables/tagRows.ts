import { jsonStrings } from '../../../shared/json.ts'
import { normalizeTags } from '../../../shared/meetings/tags.ts'
import { type Connection, transact } from '../database/sqlite.ts'

/** Mirrors each meeting's `tags` column into `meeting_tags`, where search can look tags up. */
export function createTagRows(db: Connection) {
  const getTags = db.prepare<[string], string>('SELECT tags FROM meetings WHERE id = ?').pluck()
  const deleteTags = db.prepare('DELETE FROM meeting_tags WHERE meeting_id = ?')
  const insertTag = db.prepare(
    'INSERT INTO meeting_tags (meeting_id, tag, tag_lc) VALUES (?, ?, ?)',
  )
  const listUnindexed = db
    .prepare<[], string>(
      `SELECT id FROM meetings
       WHERE tags <> '[]' AND id NOT IN (SELECT meeting_id FROM meeting_tags)`,
    )
    .pluck()

  /** Call inside the transaction that changes the meeting's tags. */
  function reindexTags(meetingId: string): void {
    deleteTags.run(meetingId)
    for (const tag of normalizeTags(jsonStrings(getTags.get(meetingId) ?? null))) {
      insertTag.run(meetingId, tag, tag.toLowerCase())
    }
  }

  return {
    reindexTags,

    /** Indexes the meetings that were tagged before the table existed. */
    backfillTags(): void {
      transact(db, () => listUnindexed.all().forEach(reindexTags))
    },
  }
}
