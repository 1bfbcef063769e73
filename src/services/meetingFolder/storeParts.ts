import type { MeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import type { MeetingAudio } from './audio.ts'
import type { FileWrites } from './fileWrites.ts'
import type { Layout } from './layout.ts'
import type { ProjectFolders } from './projectFolders.ts'

/** What the operations of the meeting folder store work with. */
export interface StoreParts {
  db: MeetingStoreDb
  layout: Layout
  writes: FileWrites
  audio: MeetingAudio
  projectFolders: ProjectFolders
}
