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
    /** Tells whether the entry is a new one. */
    addMeeting(meetingId: string, rawTranscript?: string): boolean {
      const isNew = insertMeeting.run(meetingId).changes > 0
      if (rawTranscript !== undefined) setRaw.run(rawTranscript, meetingId)
      return isNew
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

    /** Gives the function that strikes the project's present entry, and none that is made later. */
    beginProject(project: string, task: ProjectTask): () => void {
      const entry = getProjectEntry.get(project, task)
      return () => {
        if (entry !== undefined) transactUnsynced(db, () => deleteProjectEntry.run(entry))
      }
    },
  }
}
