import { type Connection, transactUnsynced } from '../database/sqlite.ts'

/** A project that was renamed or deleted has its folder vacated. */
type ProjectTask = 'write' | 'vacate'

/**
 * Which readable files are behind the index. An entry is made in the commit of the edit and struck
 * once the file is written, so a start finds what a crash or a full disk cut off without visiting
 * every folder. Striking does not wait for the disk: at worst a file is written twice.
 */
export function createDueWrites(db: Connection) {
  const insertMeeting = db.prepare('INSERT OR IGNORE INTO due_meetings (meeting_id) VALUES (?)')
  const listMeetings = db.prepare<[], string>('SELECT meeting_id FROM due_meetings').pluck()
  const deleteMeeting = db.prepare('DELETE FROM due_meetings WHERE meeting_id = ?')
  const setRaw = db.prepare('UPDATE due_meetings SET raw_transcript = ? WHERE meeting_id = ?')
  const getRaw = db
    .prepare<[string], string | null>(
      'SELECT raw_transcript FROM due_meetings WHERE meeting_id = ?',
    )
    .pluck()
  const insertProject = db.prepare(
    'INSERT OR REPLACE INTO due_projects (project, task) VALUES (?, ?)',
  )
  const listProjects = db.prepare<[], { project: string; task: ProjectTask }>(
    'SELECT project, task FROM due_projects',
  )
  const getProjectEntry = db
    .prepare<[string, ProjectTask], number>(
      'SELECT id FROM due_projects WHERE project = ? AND task = ?',
    )
    .pluck()
  const deleteProjectEntry = db.prepare('DELETE FROM due_projects WHERE id = ?')

  return {
    addMeeting(meetingId: string, rawTranscript?: string): void {
      insertMeeting.run(meetingId)
      if (rawTranscript !== undefined) setRaw.run(rawTranscript, meetingId)
    },

    meetingIds: () => listMeetings.all(),

    rawTranscriptOf: (meetingId: string) => getRaw.get(meetingId) ?? null,

    strikeRawTranscript(meetingId: string): void {
      transactUnsynced(db, () => setRaw.run(null, meetingId))
    },

    strikeMeeting(meetingId: string): void {
      transactUnsynced(db, () => deleteMeeting.run(meetingId))
    },

    addProject(project: string, task: ProjectTask = 'write'): void {
      insertProject.run(project, task)
    },

    projects: () => listProjects.all(),

    /** A later change replaces the entry, so striking this one leaves that change on record. */
    projectEntry: (project: string, task: ProjectTask) => getProjectEntry.get(project, task),

    strikeProject(entry: number): void {
      transactUnsynced(db, () => deleteProjectEntry.run(entry))
    },
  }
}
