/*
 * Goes through projects, then meetings, then the segments of documents, and rewrites only what is
 * not yet in composed form, so a second run finds nothing to change. Each rewrite also notes the
 * meeting or project as due to be written. Meetings whose full-text rows are affected are
 * collected on the way and reindexed at the end, when all the new values are stored.
 */
import type { Meeting } from '@kelo/shared-types'
import { jsonStrings } from '../../../shared/json.ts'
import { normalizeTags } from '../../../shared/meetings/tags.ts'
import type { Connection } from '../database/sqlite.ts'
import { meetingFolder, untruncatedMeetingFolder } from '../files/paths.ts'
import { createDueWrites } from './dueWrites.ts'
import { createFolders } from './folders.ts'
import { createSearchRows } from './searchRows.ts'
import { completeTables } from './tables.ts'
import { createTagRows } from './tagRows.ts'

type NamedRow = Pick<Meeting, 'id' | 'title' | 'date'> &
  Record<'project' | 'tags' | 'notes', string>
type DocumentRow = { rowid: number; meetingId: string; text: string }

const isDecomposed = (text: string) => text.normalize() !== text

/**
 * Composes the letters of titles, tags, projects, notes and documents that were stored as macOS
 * hands them over, with «й» as two characters. The meetings' files stay where they are.
 */
export function composeTexts(db: Connection): void {
  completeTables(db)
  // Vectors that are due to go wait for the end of the open.
  const searchRows = createSearchRows(db, false)
  const tagRows = createTagRows(db)
  const folders = createFolders(db)
  const dueWrites = createDueWrites(db)
  const updateMeeting = db.prepare(
    `UPDATE meetings SET title = @title, title_lc = @titleLc, project = @project, tags = @tags,
       notes = @notes WHERE id = @id`,
  )
  // If the composed name exists already, its row is kept and the two projects become one. The old
  // row must still be there, as its `created_at` is copied.
  const copyProject = db.prepare(
    'INSERT OR IGNORE INTO projects SELECT ?, created_at FROM projects WHERE name = ?',
  )
  const deleteProject = db.prepare('DELETE FROM projects WHERE name = ?')
  const updateText = db.prepare('UPDATE segments SET text = ? WHERE rowid = ?')
  const updateChats = db.prepare(
    'UPDATE agent_conversations SET project_id = ? WHERE project_id = ?',
  )
  // A set, so a meeting is reindexed once however many of its segments have changed.
  const reindexed = new Set<string>()

  /** Without a stored folder, the files are found by the very names that are about to change. */
  function pinFolder({ id, project, date, title }: NamedRow): void {
    if (folders.folderOf(id) !== null) return
    // These are the names as stored, not composed, because the folder on disk was named after
    // them. The empty string takes the place of the base directory.
    const names = ['', project, date, title] as const
    const [folder, shortened] = [untruncatedMeetingFolder(...names), meetingFolder(...names)]
    folders.storeFolder(id, folder)
    // Whichever of the two is there is then taken for the meeting's.
    if (shortened !== folder) folders.planMove(id, shortened)
  }

  function composeMeeting(row: NamedRow): void {
    const { id, title, project, tags, notes } = row
    // Tags and notes are tested as the stored strings, without parsing them.
    if (![title, project, tags, notes].some(isDecomposed)) return
    pinFolder(row)
    updateMeeting.run({
      id,
      title: title.normalize(),
      titleLc: title.normalize().toLowerCase(),
      project: project.normalize(),
      tags: JSON.stringify(normalizeTags(jsonStrings(tags))),
      notes: notes.normalize(),
    })
    tagRows.reindexTags(id)
    dueWrites.addMeeting(id)
    // Titles and tags are searched in `title_lc` and the tag rows, so a change in them alone needs
    // no new full-text rows.
    if (isDecomposed(project)) reindexed.add(id)
  }

  function composeDocument({ rowid, meetingId, text }: DocumentRow): void {
    if (!isDecomposed(text)) return
    updateText.run(text.normalize(), rowid)
    dueWrites.addMeeting(meetingId)
    reindexed.add(meetingId)
  }

  function composeProject(name: string): void {
    if (!isDecomposed(name)) return
    copyProject.run(name.normalize(), name)
    deleteProject.run(name)
    updateChats.run(name.normalize(), name)
    // Both names are due: the old one to be vacated, the composed one to be written.
    dueWrites.addProject(name, 'vacate')
    dueWrites.addProject(name.normalize())
  }

  // The union also covers names that occur only in meetings, and gives each name once.
  db.prepare<[], string>('SELECT name FROM projects UNION SELECT project FROM meetings')
    .pluck()
    .all()
    .forEach(composeProject)
  db.prepare<[], NamedRow>('SELECT id, title, date, project, tags, notes FROM meetings')
    .all()
    .forEach(composeMeeting)
  db.prepare<[], DocumentRow>(
    `SELECT g.rowid, g.meeting_id AS meetingId, g.text
     FROM segments g JOIN meetings m ON m.id = g.meeting_id WHERE m.kind = 'note'`,
  )
    .all()
    .forEach(composeDocument)
  reindexed.forEach(searchRows.reindexFts)
}
