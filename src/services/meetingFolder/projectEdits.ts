import fs from 'node:fs'
import { createListeners } from '../../shared/listeners.ts'
import { DEFAULT_PROJECT_NAME } from '../../shared/meetings/projects.ts'
import type { Deletion } from './deletion.ts'
import { withoutPaths } from './disk.ts'
import type { Moves } from './moves.ts'
import type { StoreParts } from './storeParts.ts'

const asRead = (name: string) => name.trim().replace(/\s+/g, ' ').toLowerCase()

/** Nobody could tell two projects apart by their case and spaces. */
function refuseSameName(projects: string[], name: string): void {
  if (projects.map(asRead).includes(asRead(name))) throw new Error('PROJECT_EXISTS')
}

/** Each edit returns the refreshed list of projects. A refusal's message is its code. */
export function projectEdits(
  { db, layout, writes, projectFolders }: StoreParts,
  moves: Moves,
  deletion: Deletion,
) {
  const projectGone = createListeners<[name: string, successor: string]>()
  const successors = new Map<string, string>()
  projectGone.add((name, successor) => void successors.set(name, successor))

  /** The index lists the catch-all project only while it is in use. */
  const allProjects = () => [DEFAULT_PROJECT_NAME, ...db.listProjects()]

  function vacateFolder(project: string, after?: Promise<void>): Promise<void> {
    const folder = layout.projectDir(project)
    const vacate = async () => {
      await after
      const entry = db.dueWrites.projectEntry(project, 'vacate')
      await projectFolders.vacate(folder)
      const isDriveThere = fs.existsSync(layout.baseDir())
      if (entry === undefined || !isDriveThere) return
      db.dueWrites.strikeProject(entry)
      if (!db.listProjects().includes(project)) db.folders.forgetProjectFolder(project)
    }
    // The project is gone from the index either way.
    return writes.projectQueue
      .run(folder, vacate)
      .catch((error) =>
        console.error("Kelo store: failed to remove a project's folder", withoutPaths(error)),
      )
  }

  /** Where what was begun in this project belongs, if only another page knows what became of it. */
  function currentProject(name: string): string {
    const successor = successors.get(name)
    return successor === undefined || allProjects().includes(name)
      ? name
      : currentProject(successor)
  }

  return {
    currentProject,

    /** For work under way that will end in a meeting of a project. It must not bring that back. */
    onProjectGone: projectGone.add,

    /** Finishes what earlier runs left undone. Call it once their moves and removals are queued. */
    settleInterruptedIndexWrites(): void {
      for (const { project, task } of db.dueWrites.projects()) {
        if (task === 'vacate') {
          void vacateFolder(project, writes.meetingQueue.idle())
          continue
        }
        // A move may have been cut off between its last two steps.
        projectFolders.tidy(layout.projectDir(project))
        void writes.enqueueIndexWrite(project)
      }
    },

    /** A name that exists is accepted as it is. */
    createProject(name: string): string[] {
      const known = allProjects()
      if (!known.includes(name)) refuseSameName(known, name)
      const projects = db.transact(() => {
        db.dueWrites.addProject(name)
        return db.createProject(name)
      })
      void writes.enqueueIndexWrite(name)
      return projects
    },

    async renameProject(oldName: string, requestedName: string): Promise<string[]> {
      const newName = requestedName.trim()
      if (oldName === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_PROTECTED')
      if (newName === '' || newName === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_INVALID')
      const others = allProjects().filter((name) => name !== oldName)
      refuseSameName(others, newName)

      await moves.moveProject(oldName, newName, () => projectGone.emit(oldName, newName))
      await writes.enqueueIndexWrite(newName)
      // A meeting that has just left the project still has an index write of it to queue.
      await writes.meetingQueue.idle()
      await vacateFolder(oldName)
      return db.listProjects()
    },

    /** Deletes the project's meetings with their files. This cannot be undone. */
    async deleteProject(name: string): Promise<string[]> {
      if (name === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_PROTECTED')
      projectGone.emit(name, DEFAULT_PROJECT_NAME)
      await deletion.deleteInTurn(name)
      // A recording that was saved into the project meanwhile keeps it.
      if (db.meetingIdsOf(name).length > 0) {
        await writes.enqueueIndexWrite(name)
        return db.listProjects()
      }
      db.transact(() => {
        db.deleteProject(name)
        projectFolders.planVacating(name)
      })
      projectGone.emit(name, DEFAULT_PROJECT_NAME)
      await vacateFolder(name)
      return db.listProjects()
    },
  }
}
