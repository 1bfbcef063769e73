import fs from 'node:fs'
import path from 'node:path'
import { isMonthFolderName } from '../../main/store/files/paths.ts'
import type { MeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import { removeTempFiles } from '../../main/util/atomicFile.ts'
import { digestOf, isForeignPage, removeFolderIfEmpty, withoutPaths } from './disk.ts'
import { type FileWrites, PROJECT_INDEX_FILE } from './fileWrites.ts'
import type { Layout } from './layout.ts'

export type ProjectFolders = ReturnType<typeof createProjectFolders>

const removalOf = (folder: string) => ({ meetingId: '', digest: digestOf(folder) })

/** Tidies the folders of projects that meetings have left. */
export function createProjectFolders(db: MeetingStoreDb, layout: Layout, writes: FileWrites) {
  /** Call in the folder's turn of the queue. */
  async function vacate(folder: string): Promise<void> {
    const heir = db.listProjects().find((name) => layout.projectDir(name) === folder)
    if (heir !== undefined) {
      db.dueWrites.addProject(heir)
      await writes.writeProjectIndex(heir)
    }
    if (layout.isInsideBase(folder) && fs.existsSync(folder)) {
      const page = path.join(folder, PROJECT_INDEX_FILE)
      if (heir === undefined && !isForeignPage(layout.baseDir(), page)) await removeIndexPage(page)
      await removeEmptyFolders(folder)
      db.folders.finishRemoval(removalOf(folder))
    }
  }

  /** Waits for no turn of the queue. */
  function inTurn(folder: string, task: () => Promise<void>): void {
    writes.projectQueue
      .run(folder, task)
      .catch((error) =>
        console.error('Kelo store: failed to tidy a project folder', withoutPaths(error)),
      )
  }

  return {
    /** Call in the commit that ends the project. A start that finds its folder vacates it, too. */
    planVacating(project: string): void {
      db.dueWrites.addProject(project, 'vacate')
      db.folders.planRemoval(removalOf(layout.projectDir(project)))
    },

    /** Hands the folder of a former project to one that shares it, or takes Kelo's part out of it. */
    vacate,

    tidy: (folder: string): void => inTurn(folder, () => vacate(folder)),

    /** Call once a meeting's folder has moved away from `place`. */
    leave(place: string): void {
      const month = path.dirname(place)
      const project = path.dirname(month)
      inTurn(project, async () => {
        if (await removeFolderIfEmpty(month)) await vacate(project)
      })
    },
  }
}

async function removeIndexPage(page: string): Promise<void> {
  await fs.promises.rm(page, { force: true })
  await removeTempFiles(page)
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
