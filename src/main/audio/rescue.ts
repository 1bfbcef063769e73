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

/** Takes a stop that cannot become a meeting to the unsaved recordings, with all that is known. */
export function createRescue({ stopped, unsavedRecordings }: RescueDeps) {
  async function keepAudio({ file, bytes }: RescuedFile): Promise<void> {
    if (!bytes) return unsavedRecordings.move(file)
    await unsavedRecordings.write(path.basename(file), bytes)
  }

  /** Gives `cause` back, marked so that the page can tell the user where everything went. */
  return async (wavPath: string, record: StopRecord, audio: RescuedFile[], cause: unknown) => {
    if (stopped.isDiscarded(record)) {
      stopped.remove(wavPath)
      return new Error(WORKER_CANCELLED_MSG)
    }

    const marked = (mark: string) => new Error(errorMessage(cause) + mark, { cause })
    const kept: boolean[] = []
    // What exists in memory only comes first, and has the other track wait with it.
    for (const file of audio.toSorted((a, b) => Number(!a.bytes) - Number(!b.bytes))) {
      const isKept = await attempt(keepAudio(file))
      if (!isKept && file.bytes) return marked(RECORDING_HELD_MARK)
      kept.push(isKept)
    }
    const document = documentOf(record)
    const isDocumentKept =
      document !== undefined &&
      (await attempt(unsavedRecordings.write(`${path.parse(wavPath).name}.md`, document)))

    if (document && !isDocumentKept && !stopped.isOnDisk(wavPath))
      return marked(RECORDING_HELD_MARK)

    // What could not be kept waits for the next start, together with its record.
    if (kept.every(Boolean) && (isDocumentKept || !document)) stopped.remove(wavPath)
    else stopped.leave(wavPath)

    if (kept.some(Boolean)) return marked(RECORDING_RESCUED_MARK)
    return audio.length === 0 && isDocumentKept ? marked(NOTES_RESCUED_MARK) : cause
  }
}
