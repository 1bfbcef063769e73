import fs from 'node:fs'
import path from 'node:path'
import type { ListedMeeting } from '@kelo/shared-types'
import type { MeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import { replaceFile } from '../../main/util/atomicFile.ts'
import { copyFile } from '../../main/util/copyFile.ts'
import { withoutPaths } from './disk.ts'
import { AUDIO_FILE, type FileWrites } from './fileWrites.ts'
import type { Layout } from './layout.ts'

function rethrowWithoutPaths(error: unknown): never {
  throw withoutPaths(error)
}

export type MeetingAudio = ReturnType<typeof createMeetingAudio>

export function createMeetingAudio(db: MeetingStoreDb, layout: Layout, writes: FileWrites) {
  /** Probed once per meeting, so that listing the library does not visit every folder. */
  const audioPresence = new Map<string, boolean>()

  function audioPath(meetingId: string): string | null {
    const folder = layout.findMeetingDir(meetingId)
    const file = folder && path.join(folder, AUDIO_FILE)
    return file && layout.isInsideBase(file) && fs.existsSync(file) ? file : null
  }

  return {
    audioPath,

    withAudio<Kind extends ListedMeeting>(meeting: Kind): Kind {
      const hasAudio =
        audioPresence.get(meeting.id) ?? (meeting.kind !== 'note' && audioPath(meeting.id) !== null)
      audioPresence.set(meeting.id, hasAudio)
      return { ...meeting, hasAudio }
    },

    forget(meetingId: string): void {
      audioPresence.delete(meetingId)
    },

    forgetAll(): void {
      audioPresence.clear()
    },

    /** Copies the recording into the meeting's folder. The source stays where it is. */
    attachAudio(meetingId: string, sourcePath: string): Promise<void> {
      const attach = async (folder: string) => {
        await replaceFile(path.join(folder, AUDIO_FILE), (temp) => copyFile(sourcePath, temp))
        db.folders.markAudioArrived(meetingId)
        audioPresence.set(meetingId, true)
      }
      return writes.addToFolder(meetingId, attach).catch(rethrowWithoutPaths)
    },

    /** Tells whether there was a recording to remove. */
    deleteMeetingAudio(meetingId: string): Promise<boolean> {
      const remove = async () => {
        const file = audioPath(meetingId)
        if (!file) return false
        await fs.promises.rm(file, { force: true })
        db.folders.markOwn(meetingId)
        audioPresence.set(meetingId, false)
        return true
      }
      // In the meeting's queue, so that its folder cannot move away during the work.
      return writes.meetingQueue.run(meetingId, remove).catch(rethrowWithoutPaths)
    },
  }
}
