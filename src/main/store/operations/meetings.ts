/*
 * Writes whole meetings and edits their title, project, tags and summary. Most writes run inside
 * change, which takes the meeting's id and the work and gives back the resulting meeting; seeding
 * and deletion use a transaction directly. The meeting's row is written first, then its speakers,
 * segments and decisions, and last the search and tag rows, which are rebuilt from the id alone
 * and so depend on what is already stored.
 */
import type { Meeting, Task } from '@kelo/shared-types'
import { projectOf } from '../../../shared/meetings/projects.ts'
import { normalizeTags } from '../../../shared/meetings/tags.ts'
import { transact } from '../database/sqlite.ts'
import { type MeetingRow, meetingToRow } from '../tables/meetingRecord.ts'
import type { Tables } from '../tables/tables.ts'

export function meetingOperations(tables: Tables) {
  const { db, meetings, searchRows, tagRows, transcriptRows, folders, change } = tables

  const getShareMark = db.prepare<[string], Partial<MeetingRow>>(
    'SELECT last_shared_at, last_shared_count FROM meetings WHERE id = ?',
  )
  const insertDecision = db.prepare(
    'INSERT OR REPLACE INTO decisions (id, meeting_id, text, ai) VALUES (?, ?, ?, ?)',
  )
  const insertTask = db.prepare(
    `INSERT OR REPLACE INTO tasks (id, meeting_id, text, assignee_id, due, done)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const anyMeeting = db.prepare('SELECT 1 FROM meetings LIMIT 1')
  const deleteRow = db.prepare('DELETE FROM meetings WHERE id = ?')
  const updateTitle = db.prepare('UPDATE meetings SET title = ?, title_lc = ? WHERE id = ?')
  const updateProject = db.prepare('UPDATE meetings SET project = ? WHERE id = ?')
  const updateTags = db.prepare('UPDATE meetings SET tags = ? WHERE id = ?')
  const updateSummary = db.prepare(
    'UPDATE meetings SET summary_generated = 1, summary_md = ? WHERE id = ?',
  )

  /** Replacing a row deletes its child rows. Only the share mark is taken over from it. */
  function insertMeeting(meeting: Meeting): void {
    const folder = folders.placeIn(projectOf(meeting), meeting)
    // The stored share mark is spread last, so it wins over what the given meeting says of it. For
    // a new id there is no row, and spreading undefined adds nothing. It must be read before the
    // replacement below removes the old row.
    const row = { ...meetingToRow(meeting), folder, ...getShareMark.get(meeting.id) }
    const columns = Object.keys(row)
    // Columns and named parameters come from the same keys, so the two lists cannot differ in
    // length or order.
    const values = columns.map((column) => `@${column}`)
    db.prepare(`INSERT OR REPLACE INTO meetings (${columns}) VALUES (${values})`).run(row)
  }

  /** Stores a whole meeting, in place of any with the same id. */
  function add(meeting: Meeting): Meeting {
    return change(meeting.id, () => {
      // Must come before the child rows: replacing the row afterwards would delete them again.
      insertMeeting(meeting)
      transcriptRows.setSpeakers(meeting.id, meeting.speakers)
      transcriptRows.setSegments(meeting.id, meeting.segments)
      for (const { id, text, ai } of meeting.decisions) {
        insertDecision.run(id, meeting.id, text, ai ? 1 : 0)
      }
      searchRows.reindexFts(meeting.id)
      tagRows.reindexTags(meeting.id)
      folders.expectFolder(meeting.id)
      if (meeting.transcriptStatus === 'none') folders.expectAudio(meeting.id)
    })
  }

  return {
    add,

    /** Fills a database that holds no meeting yet, and tells whether it did. */
    seedIfEmpty(seeds: readonly Meeting[], tasks: readonly Task[]): boolean {
      // One stored meeting is enough to refuse, whether or not it is among the seeds.
      if (anyMeeting.get()) return false
      transact(db, () => {
        for (const meeting of seeds) add(meeting)
        // Tasks come after the meetings because their meeting_id must refer to an existing one. A
        // failure here takes the seeded meetings back as well.
        for (const { id, meetingId, text, assigneeId, due, done } of tasks) {
          insertTask.run(id, meetingId, text, assigneeId ?? null, due ?? null, done ? 1 : 0)
        }
      })
      return true
    },

    deleteMeeting(id: string): void {
      // One transaction, so a failure cannot remove the search rows and leave the meeting.
      transact(db, () => {
        searchRows.remove(id)
        deleteRow.run(id)
      })
    },

    renameMeeting(id: string, title: string): Meeting {
      // The lower-case copy must change along with the title. It is made here because SQLite's
      // built-in lower() folds ASCII letters only.
      return change(id, () => updateTitle.run(title, title.toLowerCase(), id))
    },

    /** The stored folder stays until the caller has carried out the move that this plans. */
    setProject(id: string, project: string): Meeting {
      return change(id, () => {
        updateProject.run(project, id)
        folders.planMove(id, folders.placeIn(project, meetings.require(id)))
        searchRows.reindexFts(id)
      })
    },

    setTags(id: string, tags: readonly string[]): Meeting {
      return change(id, () => {
        // Stores the cleaned list: ' Новый ' and 'новый' become the single tag 'Новый'. The tag
        // rows are rebuilt after it, in the same change.
        updateTags.run(JSON.stringify(normalizeTags(tags)), id)
        tagRows.reindexTags(id)
      })
    },

    generateSummary(id: string, summaryMd: string): Meeting {
      // Marks the summary as generated even when the text is empty.
      return change(id, () => updateSummary.run(summaryMd, id))
    },
  }
}
