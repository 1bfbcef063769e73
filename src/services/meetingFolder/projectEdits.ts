import fs from 'node:fs'
import path from 'node:path'
import { isMonthFolderName, projectNameExists } from '../../main/store/files/paths.ts'
import { DEFAULT_PROJECT_NAME } from '../../shared/meetings/projects.ts'
import type { Deletion } from './deletion.ts'
import { removeFolderIfEmpty } from './disk.ts'
import { PROJECT_INDEX_FILE } from './fileWrites.ts'
import type { Moves } from './moves.ts'
import type { StoreParts } from './storeParts.ts'

/** Each edit returns the refreshed list of projects. A refusal's message is its code. */
export function projectEdits({ db, layout, writes }: StoreParts, moves: Moves, deletion: Deletion) {
  /** Hands the folder of a former project to one that shares it, or takes Kelo's part out of it. */
  function vacateFolder(project: string, failure: string): Promise<void> {
    const folder = layout.projectDir(project)
    const vacate = async () => {
      const heir = db.listProjects().find((name) => layout.projectDir(name) === folder)
      if (heir !== undefined) await writes.writeProjectIndex(heir)
      if (!layout.isInsideBase(folder) || !fs.existsSync(folder)) return
      if (heir === undefined)
        await fs.promises.rm(path.join(folder, PROJECT_INDEX_FILE), { force: true })
      await removeEmptyFolders(folder)
    }
    // The project is gone from the index either way.
    return writes.projectQueue.run(folder, vacate).catch((error) => console.error(failure, error))
  }

  return {
    createProject(name: string): string[] {
      const projects = db.createProject(name)
      void writes.enqueueIndexWrite(name)
      return projects
    },

    async renameProject(oldName: string, requestedName: string): Promise<string[]> {
      const newName = requestedName.trim()
      const others = db.listProjects().filter((name) => name !== oldName)
      if (oldName === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_PROTECTED')
      if (newName === '' || newName === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_INVALID')
      if (projectNameExists(others, newName)) throw new Error('PROJECT_EXISTS')

      await moves.moveProject(oldName, newName)
      await writes.enqueueIndexWrite(newName)
      // A meeting that has just left the project still has an index write of it to queue.
      await writes.meetingQueue.idle()
      await vacateFolder(oldName, `Kelo store: failed to remove old project folder "${oldName}"`)
      return db.listProjects()
    },

    /** Deletes the project's meetings with their files. This cannot be undone. */
    async deleteProject(name: string): Promise<string[]> {
      if (name === DEFAULT_PROJECT_NAME) throw new Error('PROJECT_PROTECTED')

      // Every meeting's, since one may be on its way into this project's folder or out of it.
      await writes.meetingQueue.idle()
      await deletion.deleteWithFolders(db.meetingIdsOf(name), () => db.deleteProject(name))
      await vacateFolder(name, `Kelo store: failed to remove project folder "${name}"`)
      return db.listProjects()
    },
  }
}

/** Whatever is still in a project's folder may be the user's own, or a meeting that did not move. */
async function removeEmptyFolders(projectDir: string): Promise<void> {
  for (const entry of await fs.promises.readdir(projectDir, { withFileTypes: true })) {
    if (entry.isDirectory() && isMonthFolderName(entry.name)) {
      await removeFolderIfEmpty(path.join(projectDir, entry.name))
    }
  }
  await removeFolderIfEmpty(projectDir)
}
