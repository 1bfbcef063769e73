import { transact } from '../database/sqlite.ts'
import type { Tables } from '../tables/tables.ts'

/** A project exists while it has a row of its own or a meeting carries its name. */
export function projectOperations({ db, searchRows }: Tables, now: () => number) {
  const listNames = db
    .prepare<[], string>('SELECT name FROM projects UNION SELECT project FROM meetings ORDER BY 1')
    .pluck()
  const listMeetingIds = db
    .prepare<[string], string>('SELECT id FROM meetings WHERE project = ?')
    .pluck()
  const insertProject = db.prepare(
    'INSERT OR IGNORE INTO projects (name, created_at) VALUES (?, ?)',
  )
  const deleteProjectRow = db.prepare('DELETE FROM projects WHERE name = ?')
  const deleteMeetings = db.prepare('DELETE FROM meetings WHERE project = ?')

  function changeProjects(write: () => unknown): string[] {
    transact(db, write)
    return listNames.all()
  }

  return {
    listProjects: () => listNames.all(),

    meetingIdsOf: (project: string) => listMeetingIds.all(project),

    createProject: (name: string) => changeProjects(() => insertProject.run(name, now())),

    /** Moves no meeting: the old name stays listed until `setProject` has moved them all. */
    renameProject(oldName: string, newName: string): string[] {
      return changeProjects(() => {
        deleteProjectRow.run(oldName)
        insertProject.run(newName, now())
      })
    },

    /** Deletes the project's meetings too. */
    deleteProject(name: string): string[] {
      return changeProjects(() => {
        for (const id of listMeetingIds.all(name)) searchRows.remove(id)
        deleteMeetings.run(name)
        deleteProjectRow.run(name)
      })
    },
  }
}
