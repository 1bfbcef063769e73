/*
 * Keeps the list of projects, which are plain names shared by several tables. A change runs
 * through `changeProjects`, which hands its writes to one transaction and then reads the names
 * anew for the caller. Creating and renaming also settle a folder for the project. That choice
 * depends on the names present at the moment, so the order of the steps matters.
 */
import type { Meeting } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'
import { transact } from '../database/sqlite.ts'
import { freeProjectFolder } from '../files/paths.ts'
import type { Tables } from '../tables/tables.ts'

/** A project exists while it has a row of its own or a meeting carries its name. */
export function projectOperations({ db, searchRows, folders }: Tables, now: () => number) {
  const listNames = db
    .prepare<[], string>('SELECT name FROM projects UNION SELECT project FROM meetings ORDER BY 1')
    .pluck()
  const listMeetingIds = db
    .prepare<[string], string>('SELECT id FROM meetings WHERE project = ?')
    .pluck()
  const listNamed = db.prepare<[string], Pick<Meeting, 'id' | 'date' | 'title'>>(
    'SELECT id, date, title FROM meetings WHERE project = ?',
  )
  const insertProject = db.prepare(
    'INSERT OR IGNORE INTO projects (name, created_at) VALUES (?, ?)',
  )
  const deleteProjectRow = db.prepare('DELETE FROM projects WHERE name = ?')
  const deletePartition = db.prepare('DELETE FROM vector_partitions WHERE project = ?')
  const renamePartition = db.prepare(
    'UPDATE OR REPLACE vector_partitions SET project = ? WHERE project = ?',
  )
  const moveMeetings = db.prepare('UPDATE meetings SET project = ? WHERE project = ?')
  const deleteMeetings = db.prepare('DELETE FROM meetings WHERE project = ?')
  const moveChats = db.prepare('UPDATE agent_conversations SET project_id = ? WHERE project_id = ?')

  function changeProjects(write: () => unknown): string[] {
    transact(db, write)
    return listNames.all()
  }

  function giveFolder(project: string): void {
    // The default project counts even while no row carries its name. The project itself is left
    // out, so that it cannot block its own folder.
    const others = [DEFAULT_PROJECT_NAME, ...listNames.all()].filter((name) => name !== project)
    const taken = others.map(folders.projectFolderName)
    folders.storeProjectFolder(project, freeProjectFolder(project, taken))
  }

  return {
    listProjects: () => listNames.all(),

    meetingIdsOf: (project: string) => listMeetingIds.all(project),

    createProject(name: string): string[] {
      return changeProjects(() => {
        // Must come before the insert, after which the name would look known. A project that
        // exists keeps its folder.
        if (!listNames.all().includes(name)) giveFolder(name)
        insertProject.run(name, now())
      })
    },

    /**
     * Takes the project's meetings along, without touching their transcripts or vectors. Their
     * stored folders stay until the caller has carried out the moves that this plans.
     */
    renameProject(oldName: string, newName: string): string[] {
      return changeProjects(() => {
        // Read before the update: afterwards no meeting carries the old name, and those already
        // under the new one could not be told from these.
        const members = listNamed.all(oldName)
        moveMeetings.run(newName, oldName)
        moveChats.run(newName, oldName)
        renamePartition.run(newName, oldName)
        deleteProjectRow.run(oldName)
        insertProject.run(newName, now())
        // By now the old name has left both tables, so its folder no longer counts as taken,
        // unless it is the default project's.
        giveFolder(newName)
        for (const meeting of members) {
          folders.planMove(meeting.id, folders.placeIn(newName, meeting))
        }
      })
    },

    /** Deletes the project's meetings too. */
    deleteProject(name: string): string[] {
      return changeProjects(() => {
        // The ids have to be read while the meetings still exist.
        for (const id of listMeetingIds.all(name)) searchRows.remove(id)
        deleteMeetings.run(name)
        // Chats outlive the project and are left without one.
        moveChats.run(null, name)
        deletePartition.run(name)
        deleteProjectRow.run(name)
      })
    },
  }
}
