import fs from 'node:fs'
import path from 'node:path'
import type { ListedMeeting, Meeting } from '@kelo/shared-types'
import { ArchiveUnreadableError } from '../../main/store/database/connect.ts'
import { type MeetingStoreDbOptions, openMeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import { PRIVATE_FOLDER_MODE } from '../../main/util/atomicFile.ts'
import { errorCode } from '../../shared/errors.ts'
import { createMeetingAudio } from './audio.ts'
import { deferredTranscription, ghostCleanup } from './audioOnlyMeetings.ts'
import { createDeletion } from './deletion.ts'
import { type DiarizeFn, diarization } from './diarization.ts'
import { createFileWrites } from './fileWrites.ts'
import { createLayout } from './layout.ts'
import { meetingEdits } from './meetingEdits.ts'
import { createMoves } from './moves.ts'
import { type AddNoteBufferRequest, buildNoteMeeting } from './noteImport/noteMeeting.ts'
import { projectEdits } from './projectEdits.ts'
import { createProjectFolders } from './projectFolders.ts'

export interface RealMeetingStoreOptions extends MeetingStoreDbOptions {
  /** The user's meetings folder. */
  baseDir: string
  /** Without it, diarization is refused. */
  diarizeFn?: DiarizeFn
}

/**
 * The one way for the main process to read and change meetings. It keeps each of them in the index
 * database, which is the source of truth, and as readable files in the meetings folder.
 */
export type RealMeetingStore = ReturnType<typeof openRealMeetingStore>

export function openRealMeetingStore({ baseDir, diarizeFn, ...index }: RealMeetingStoreOptions) {
  const baseDirExistedAtStartup = fs.existsSync(baseDir)
  if (baseDirExistedAtStartup) assertNotEmptied(index.dbDir, baseDir)
  tryCreateBaseDir(baseDir)

  const db = openMeetingStoreDb(index)
  const layout = createLayout(db, baseDir)
  const writes = createFileWrites(db, layout)
  const audio = createMeetingAudio(db, layout, writes)
  const projectFolders = createProjectFolders(db, layout, writes)
  const parts = { db, layout, writes, audio, projectFolders }
  const edits = meetingEdits(parts)
  const moves = createMoves(parts)
  const deletion = createDeletion(parts)
  const { settleInterruptedIndexWrites, ...projects } = projectEdits(parts, moves, deletion)

  // With the drive away, the writes stay on record for a start that finds it.
  const settled = baseDirExistedAtStartup ? writes.settleInterruptedWrites() : []
  moves.settleInterruptedMoves()
  deletion.settleInterruptedRemovals()
  if (baseDirExistedAtStartup) settleInterruptedIndexWrites()
  // On a drive that was away, their pages are behind as well.
  for (const project of settled) projectFolders.tidy(layout.projectDir(project))

  return {
    ...edits,
    ...projects,
    ...diarization(parts, edits, moves, diarizeFn),
    ...deferredTranscription(parts, edits),
    ...ghostCleanup(parts, deletion, baseDirExistedAtStartup),
    addNote: (request: AddNoteBufferRequest): Meeting => edits.add(buildNoteMeeting(request)),
    setProject: moves.setProject,
    holdFolder: moves.holdFolder,
    withFolderInPlace: moves.withFolderInPlace,
    deleteMeeting: deletion.deleteMeeting,

    list: (): ListedMeeting[] => db.list().map(audio.withAudio),
    get(id: string): Meeting | undefined {
      const meeting = db.get(id)
      return meeting && audio.withAudio(meeting)
    },
    newestTitles: db.newestTitles,
    listProjects: db.listProjects,
    meetingIdsOf: db.meetingIdsOf,
    listTasks: db.listTasks,
    rawDb: db.rawDb,

    search: db.search,
    searchForAgent: db.searchForAgent,
    vectorSearchEnabled: db.vectorSearchEnabled,
    pendingVectorCount: db.pendingVectorCount,
    indexPendingVectors: db.indexPendingVectors,

    listAgentConversations: db.listAgentConversations,
    getAgentConversation: db.getAgentConversation,
    createAgentConversation: db.createAgentConversation,
    appendAgentMessage: db.appendAgentMessage,
    renameAgentConversation: db.updateAgentConversationTitle,
    deleteAgentConversation: db.deleteAgentConversation,
    deleteAgentConversationsOf: db.deleteAgentConversationsOf,

    audioPath: audio.audioPath,
    attachAudio: audio.attachAudio,
    deleteMeetingAudio: audio.deleteMeetingAudio,

    baseDir: layout.baseDir,
    meetingDir: layout.meetingDir,

    /** Resolves every folder under `folder` from now on. Nothing is created, moved or copied. */
    setStorageDir(folder: string): void {
      layout.setBaseDir(folder)
      audio.forgetAll()
    },

    flush: writes.flush,
    writeMeetingFilesNow: writes.writeMeetingFilesNow,

    /** Lets the queued file writes land, then closes the index. */
    async close(): Promise<void> {
      await writes.flush()
      db.close()
    },
  }
}

/** A first start that was cut off leaves an empty file as well, but no meetings beside it. */
function assertNotEmptied(dbDir: string, baseDir: string): void {
  const file = path.join(dbDir, 'index.db')
  const isEmpty = fs.statSync(file, { throwIfNoEntry: false })?.size === 0
  if (isEmpty && fs.readdirSync(baseDir).length > 0) throw new ArchiveUnreadableError(file, null)
}

function tryCreateBaseDir(baseDir: string): void {
  try {
    fs.mkdirSync(baseDir, { recursive: true, mode: PRIVATE_FOLDER_MODE })
  } catch (error) {
    // Its drive may be unplugged. The index lives elsewhere, so meetings can still be read and
    // edited, and every later write tries to create the folder again.
    console.error('Kelo store: failed to create the meetings folder', errorCode(error))
  }
}
