import fs from 'node:fs'
import path from 'node:path'
import type { Meeting } from '@kelo/shared-types'
import type { MeetingStoreDb } from '../../main/store/meetingStoreDb.ts'
import { replaceFile } from '../../main/util/atomicFile.ts'
import { copyFile, withoutPaths } from './disk.ts'
import type { FileWrites } from './fileWrites.ts'
import type { Layout } from './layout.ts'

const AUDIO_FILE = 'audio.wav'

export type MeetingAudio = ReturnType<typeof createMeetingAudio>

export function createMeetingAudio(db: MeetingStoreDb, layout: Layout, writes: FileWrites) {
  /** Probed once per meeting, so that listing the library does not visit every folder. */
  const audioPresence = new Map<string, boolean>()

  function audioPath(meetingId: string): string | null {
    const folder = layout.findMeetingDir(meetingId)
    const file = folder && path.join(folder, AUDIO_FILE)
    return file && layout.isInsideBase(file) && fs.existsSync(file) ? file : null
  }

  /** In the meeting's queue, so that its folder cannot move away during the work. */
  function inQueue<T>(meetingId: string, work: () => Promise<T>): Promise<T> {
    return writes.meetingQueue.run(meetingId, work).catch((error) => {
      throw withoutPaths(error)
    })
  }

  return {
    audioPath,

    withAudio(meeting: Meeting): Meeting {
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
      return inQueue(meetingId, async () => {
        const folder = await writes.prepareFolder(meetingId)
        if (!folder) return
        await replaceFile(path.join(folder, AUDIO_FILE), (temp) => copyFile(sourcePath, temp))
        db.folders.markAudioArrived(meetingId)
        audioPresence.set(meetingId, true)
      })
    },

    /** Tells whether there was a recording to remove. */
    deleteMeetingAudio(meetingId: string): Promise<boolean> {
      return inQueue(meetingId, async () => {
        const file = audioPath(meetingId)
        if (!file) return false
        await fs.promises.rm(file, { force: true })
        audioPresence.set(meetingId, false)
        return true
      })
    },
  }
}
