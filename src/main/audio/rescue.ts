import path from 'node:path'
import {
  NOTES_RESCUED_MARK,
  RECORDING_HELD_MARK,
  RECORDING_RESCUED_MARK,
  WORKER_CANCELLED_MSG,
} from '@kelo/shared-types'
import { errorCode, errorMessage } from '../../shared/errors.ts'
import { unsavedDocument } from '../../shared/meetings/unsavedDocument.ts'
import { noteLine } from '../store/files/markdown.ts'
import type { StoppedRecordings, StopRecord } from './stoppedRecordings.ts'
import type { TrackBytes, UnsavedRecordings } from './unsavedRecordings.ts'

export interface RescuedFile {
  file: string
  /** Present while the file does not hold them. */
  bytes?: TrackBytes
}

interface RescueDeps {
  stopped: StoppedRecordings
  unsavedRecordings: UnsavedRecordings
}

export type Rescue = ReturnType<typeof createRescue>

/** The title and the notes, unless there are none. */
function documentOf({ title, notes, startedAtMs, stopMs }: StopRecord): string | undefined {
  if (!title && notes.length === 0) return undefined
  return unsavedDocument({ title, notes, startMs: startedAtMs ?? stopMs }, noteLine)
}

/** Whether it worked. A failure has no better place to go than the log. */
async function attempt(step: Promise<void>): Promise<boolean> {
  try {
    await step
    return true
  } catch (error) {
    console.error(`Kelo: could not keep an unsaved recording (${errorCode(error)})`)
    return false
  }
}

/**
 * Takes a stop that cannot become a meeting to the unsaved recordings, with all that is known. On a
 * full disk it stays as it is, and the caller is to try again.
 */
export function createRescue({ stopped, unsavedRecordings }: RescueDeps) {
  async function keep({ file, bytes }: RescuedFile): Promise<void> {
    if (!bytes) return unsavedRecordings.move(file)
    await unsavedRecordings.write(path.basename(file), bytes)
  }

  /** Gives `cause` back, marked so that the page can tell the user where everything went. */
  return async (wavPath: string, record: StopRecord, audio: RescuedFile[], cause: unknown) => {
    if (stopped.isDiscarded(wavPath)) {
      stopped.remove(wavPath)
      return new Error(WORKER_CANCELLED_MSG)
    }

    const marked = (mark: string) => new Error(errorMessage(cause) + mark, { cause })
    const text = documentOf(record)
    const document = { file: wavPath.replace(/wav$/, 'md'), bytes: Buffer.from(text ?? '') }
    const files: RescuedFile[] = text ? [...audio, document] : audio
    const left: RescuedFile[] = []
    // What has to be written comes first, and has the rest wait with it.
    for (const file of files.toSorted((a, b) => Number(!a.bytes) - Number(!b.bytes))) {
      if (await attempt(keep(file))) continue
      if (file.bytes) return marked(RECORDING_HELD_MARK)
      left.push(file)
    }

    // What could not be moved waits for the next start, together with its record.
    if (left.length === 0) stopped.remove(wavPath)
    else stopped.leave(wavPath)

    if (left.length < audio.length) return marked(RECORDING_RESCUED_MARK)
    return text && audio.length === 0 ? marked(NOTES_RESCUED_MARK) : cause
  }
}
