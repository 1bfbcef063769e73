import fs from 'node:fs'
import type { Meeting } from '@kelo/shared-types'
import type { Deletion } from './deletion.ts'
import { withoutPaths } from './disk.ts'
import type { MeetingEdits } from './meetingEdits.ts'
import type { StoreParts } from './storeParts.ts'

type Transcript = Pick<Meeting, 'segments' | 'speakers' | 'durationMin'>

/** Commits the transcript of a meeting that was saved as audio only. */
export function deferredTranscription({ db, writes, audio }: StoreParts, edits: MeetingEdits) {
  return {
    async completeDeferredTranscript(id: string, transcript: Transcript): Promise<Meeting> {
      const { segments, speakers, durationMin } = transcript
      const snapshot = { ...db.require(id), segments, speakers, durationMin }
      // The file comes first here, so that no meeting is ever done without its raw transcript.
      try {
        await writes.writeRawTranscriptOnce(snapshot)
      } catch (error) {
        edits.setTranscriptStatus(id, 'error')
        throw withoutPaths(error)
      }

      const complete = () => db.completeTranscript(id, segments, speakers, durationMin)
      const meeting = writes.publish(complete, { inIndex: true })
      audio.forget(id)
      return audio.withAudio(meeting)
    },
  }
}

/**
 * A ghost is an audio-only meeting whose audio never arrived, because Kelo stopped in between.
 * Audio that merely cannot be seen, as on a drive that is away, does not make one.
 */
export function ghostCleanup(
  { db, layout, writes, audio }: StoreParts,
  { deleteMeeting }: Deletion,
  baseDirExistedAtStartup: boolean,
) {
  return {
    /** Resolves to the number of meetings deleted. */
    async removeUntranscribedGhosts(): Promise<number> {
      if (!baseDirExistedAtStartup || !fs.existsSync(layout.baseDir())) return 0
      let removed = 0
      for (const id of db.untranscribedIds()) {
        await writes.meetingQueue.idle(id)
        if (!db.folders.isAudioOutstanding(id)) continue
        if (audio.audioPath(id)) {
          db.folders.markAudioArrived(id)
        } else {
          await deleteMeeting(id)
          removed += 1
        }
      }
      return removed
    },
  }
}
