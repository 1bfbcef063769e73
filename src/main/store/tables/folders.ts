import type { Meeting } from '@kelo/shared-types'
import { type Connection, transact, transactUnsynced } from '../database/sqlite.ts'
import { meetingRelFolder } from '../files/paths.ts'

/** A move of a meeting's files to `folder`, which is relative to the meetings folder. */
export interface FolderMove {
  id: number
  meetingId: string
  folder: string
}

/** The folder of a deleted meeting, known by a digest of its name. */
export interface FolderRemoval {
  meetingId: string
  digest: string
}

/** What a meeting's folder is computed from when the index holds none for it. */
export type FolderOwner = Pick<Meeting, 'id' | 'project' | 'date' | 'title'>

/**
 * What the index knows about files. A meeting's stored folder changes only after its files have
 * arrived in the new one; until then the move is on record, so a crash cannot lose track of them.
 */
export function createFolders(db: Connection) {
  const getFolder = db
    .prepare<[string], string | null>('SELECT folder FROM meetings WHERE id = ?')
    .pluck()
  const setFolder = db.prepare('UPDATE meetings SET folder = ? WHERE id = ?')
  const listCandidates = db.prepare<[string], FolderOwner>(
    'SELECT id, project, date, title FROM meetings WHERE folder IS NULL OR folder = ?',
  )
  const getProjectFolder = db
    .prepare<[string], string>('SELECT folder FROM project_folders WHERE project = ?')
    .pluck()
  const setProjectFolder = db.prepare(
    'INSERT OR REPLACE INTO project_folders (project, folder) VALUES (?, ?)',
  )
  const deleteProjectFolder = db.prepare('DELETE FROM project_folders WHERE project = ?')
  const insertMove = db.prepare('INSERT INTO folder_moves (meeting_id, folder) VALUES (?, ?)')
  const getOldestMove = db.prepare<[string], FolderMove>(
    'SELECT id, meeting_id AS meetingId, folder FROM folder_moves WHERE meeting_id = ? ORDER BY id',
  )
  const getLaterMove = db.prepare('SELECT 1 FROM folder_moves WHERE meeting_id = ? AND id > ?')
  const listMoving = db.prepare<[], string>('SELECT DISTINCT meeting_id FROM folder_moves').pluck()
  const deleteMove = db.prepare('DELETE FROM folder_moves WHERE id = ?')
  const insertRemoval = db.prepare(
    'INSERT OR REPLACE INTO folder_removals (folder, meeting_id) VALUES (@digest, @meetingId)',
  )
  const listRemovals = db.prepare<[], FolderRemoval>(
    `SELECT meeting_id AS meetingId, folder AS digest FROM folder_removals
     WHERE meeting_id NOT IN (SELECT id FROM meetings)`,
  )
  const deleteRemoval = db.prepare('DELETE FROM folder_removals WHERE folder = ?')
  const insertUnsure = db.prepare(
    'INSERT OR IGNORE INTO unsure_folders (meeting_id, state) VALUES (?, ?)',
  )
  const getUnsure = db
    .prepare<[string], 'new' | 'remade'>('SELECT state FROM unsure_folders WHERE meeting_id = ?')
    .pluck()
  const deleteUnsure = db.prepare('DELETE FROM unsure_folders WHERE meeting_id = ?')
  const insertOutstanding = db.prepare('INSERT INTO outstanding_audio (meeting_id) VALUES (?)')
  const getOutstanding = db.prepare('SELECT 1 FROM outstanding_audio WHERE meeting_id = ?')
  const deleteOutstanding = db.prepare('DELETE FROM outstanding_audio WHERE meeting_id = ?')

  /** The name that the project's folder goes by. An older one goes by the project's own. */
  const projectFolderName = (project: string) => getProjectFolder.get(project) ?? project

  return {
    projectFolderName,

    storeProjectFolder(project: string, folder: string): void {
      setProjectFolder.run(project, folder)
    },

    /** Call once the project and its folder are gone. */
    forgetProjectFolder(project: string): void {
      deleteProjectFolder.run(project)
    },

    /** Where a meeting of that project belongs, relative to the meetings folder. */
    placeIn: (project: string, { date, title, id }: Omit<FolderOwner, 'project'>) =>
      meetingRelFolder(projectFolderName(project), date, title, id),

    /** Relative to the meetings folder; null for a meeting from before folders were stored. */
    folderOf: (meetingId: string) => getFolder.get(meetingId) ?? null,

    storeFolder(meetingId: string, folder: string): void {
      setFolder.run(folder, meetingId)
    },

    /** The meetings that may live in `folder`: those stored with it, and those stored with none. */
    possibleOwners: (folder: string) => listCandidates.all(folder),

    planMove(meetingId: string, folder: string): void {
      insertMove.run(meetingId, folder)
    },

    nextMove: (meetingId: string) => getOldestMove.get(meetingId),

    hasLaterMove: ({ meetingId, id }: FolderMove) => getLaterMove.get(meetingId, id) !== undefined,

    movingMeetingIds: () => listMoving.all(),

    finishMove(move: FolderMove): void {
      transact(db, () => {
        if (deleteMove.run(move.id).changes > 0) setFolder.run(move.folder, move.meetingId)
      })
    },

    abandonMove(move: FolderMove): void {
      deleteMove.run(move.id)
    },

    planRemoval(removal: FolderRemoval): void {
      insertRemoval.run(removal)
    },

    plannedRemovals: () => listRemovals.all(),

    finishRemoval({ digest }: FolderRemoval): void {
      deleteRemoval.run(digest)
    },

    /** The meeting is new, and so is its folder. */
    expectFolder(meetingId: string): void {
      insertUnsure.run(meetingId, 'new')
    },

    /** Call before a folder is made, so that a crash cannot pass it off as the meeting's own. */
    markRemade(meetingId: string): void {
      insertUnsure.run(meetingId, 'remade')
    },

    /** The folder is there, and holds all that the meeting has on disk. */
    markOwn(meetingId: string): void {
      if (getUnsure.get(meetingId)) transactUnsynced(db, () => deleteUnsure.run(meetingId))
    },

    /** Undefined for a folder like any other. */
    unsureState: (meetingId: string) => getUnsure.get(meetingId),

    expectAudio(meetingId: string): void {
      insertOutstanding.run(meetingId)
    },

    isAudioOutstanding: (meetingId: string) => getOutstanding.get(meetingId) !== undefined,

    markAudioArrived(meetingId: string): void {
      deleteOutstanding.run(meetingId)
    },
  }
}
