import {
  ArchiveUnreadableError,
  bringUpToDate,
  closeUntouched,
  connect,
  loadVectorExtension,
  nameDamage,
} from './database/connect.ts'
import { type Connection, transact } from './database/sqlite.ts'
import { annotationOperations } from './operations/annotations.ts'
import { conversationOperations } from './operations/conversations.ts'
import { meetingOperations } from './operations/meetings.ts'
import { projectOperations } from './operations/projects.ts'
import { taskOperations } from './operations/tasks.ts'
import { transcriptOperations } from './operations/transcripts.ts'
import { createAgentSearch } from './search/agent/agentSearch.ts'
import { createMeetingSearch } from './search/meetingSearch.ts'
import { openTables } from './tables/tables.ts'
import { createVectorIndex, NO_VECTOR_INDEX, type TextEmbedder } from './vectors/vectorIndex.ts'

export interface MeetingStoreDbOptions {
  /** The folder that holds `index.db`. */
  dbDir: string
  now?: () => number
  /** Without it, the agent searches by words alone. */
  embedder?: TextEmbedder
}

/** The index database: the source of truth for every meeting. It writes no other file. */
export type MeetingStoreDb = ReturnType<typeof assemble>

/** Opens the index database, creating or upgrading it as needed. */
export function openMeetingStoreDb(options: MeetingStoreDbOptions): MeetingStoreDb {
  const db = connect(options.dbDir)
  try {
    return assemble(db, options)
  } catch (error) {
    const failure = nameDamage(db, error)
    if (failure instanceof ArchiveUnreadableError) closeUntouched(db)
    else db.close()
    throw failure
  }
}

function assemble(db: Connection, { now = Date.now, embedder }: MeetingStoreDbOptions) {
  const vecEnabled = loadVectorExtension(db)
  bringUpToDate(db)
  const tables = openTables(db, vecEnabled)
  const vectors = vecEnabled && embedder ? createVectorIndex(db, embedder) : NO_VECTOR_INDEX

  const projects = projectOperations(tables, now)
  const tasks = taskOperations(tables)

  /** The page shows no library when this fails. */
  function readForLibrary<T>(read: () => T): T {
    try {
      return read()
    } catch (error) {
      const failure = nameDamage(db, error)
      // Whatever can still be saved from the file must stay as it is.
      if (failure instanceof ArchiveUnreadableError) db.pragma('query_only = ON')
      throw failure
    }
  }

  return {
    ...tables.meetings,
    ...meetingOperations(tables),
    ...transcriptOperations(tables),
    ...annotationOperations(tables),
    ...projects,
    ...tasks,
    list: (project?: string) => readForLibrary(() => tables.meetings.list(project)),
    listProjects: () => readForLibrary(projects.listProjects),
    listTasks: () => readForLibrary(tasks.listTasks),
    ...conversationOperations(db, now),
    folders: tables.folders,
    dueWrites: tables.dueWrites,

    search: createMeetingSearch(tables),
    searchForAgent: createAgentSearch({ ...tables, vectorLeg: vectors.vectorLeg }),
    ...vectors,
    vectorSearchEnabled: () => vecEnabled,

    /** Makes several operations one commit. */
    transact: <T>(work: () => T) => transact(db, work),

    /** The one connection, for the calendar and the announcements, whose tables share the file. */
    rawDb: () => db,

    close(): void {
      db.close()
    },
  }
}
