import fs from 'node:fs'
import path from 'node:path'
import {
  meetingFolder,
  projectFolder,
  untruncatedMeetingFolder,
  untruncatedProjectFolder,
} from '../../main/store/files/paths.ts'
import type { MeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import type { FolderOwner } from '../../main/store/tables/folders.ts'
import { isInsideRoot } from '../../main/util/isInsideRoot.ts'
import { projectOf } from '../../shared/meetings/projects.ts'

export type Layout = ReturnType<typeof createLayout>

/** Finds each meeting's and project's folder under the meetings folder that is in use. */
export function createLayout({ folders, meetingMeta }: MeetingStoreDb, initialBaseDir: string) {
  let baseDir = initialBaseDir

  /** Gives a function that finds the folder also once the meeting is deleted and its move has ended. */
  function meetingDirFinder(meeting: FolderOwner): () => string {
    const stored = folders.folderOf(meeting.id)
    if (stored === null) return () => legacyMeetingDir(meeting)
    // A move renames the folder first and tells the index second.
    const destination = folders.nextMove(meeting.id)?.folder ?? stored
    const places = [path.join(baseDir, stored), path.join(baseDir, destination)] as const
    return () => resolveUntruncatedFallback(...places)
  }

  /** The folder that holds the meeting's files now, also in the middle of a move. */
  const meetingDir = (meeting: FolderOwner): string => meetingDirFinder(meeting)()

  function legacyMeetingDir(meeting: FolderOwner): string {
    const names = [baseDir, projectOf(meeting), meeting.date, meeting.title] as const
    return resolveUntruncatedFallback(meetingFolder(...names), untruncatedMeetingFolder(...names))
  }

  function findMeetingDir(id: string): string | undefined {
    const meta = meetingMeta(id)
    return meta && meetingDir({ id, ...meta })
  }

  return {
    meetingDir,
    meetingDirFinder,
    /** Nothing once the meeting is deleted. */
    findMeetingDir,

    baseDir: () => baseDir,

    setBaseDir(folder: string): void {
      baseDir = folder
    },

    projectDir(project: string): string {
      const names = [baseDir, folders.projectFolderName(project)] as const
      return resolveUntruncatedFallback(projectFolder(...names), untruncatedProjectFolder(...names))
    },

    /** Guards every removal and every path handed out. The meetings folder itself is not inside. */
    isInsideBase(target: string): boolean {
      return isInsideRoot(baseDir, target) && path.relative(baseDir, target) !== ''
    },

    /** Folders used to be named without the meeting's id, so two old meetings can share one. */
    isUsedByAnother(folder: string, meetingId: string): boolean {
      return folders
        .possibleOwners(path.relative(baseDir, folder))
        .some((owner) => owner.id !== meetingId && meetingDir(owner) === folder)
    },

    /**
     * A meeting without a stored folder is found by its project, date and title. Call this before
     * changing one of them, or its files are lost from sight.
     */
    pinFolder(meetingId: string): void {
      const folder = folders.folderOf(meetingId) === null && findMeetingDir(meetingId)
      if (folder) folders.storeFolder(meetingId, path.relative(baseDir, folder))
    },
  }
}

/** `usual`, unless only `other` exists. Equal paths cost no disk access. */
function resolveUntruncatedFallback(usual: string, other: string): string {
  return usual === other || fs.existsSync(usual) || !fs.existsSync(other) ? usual : other
}
