import fs from 'node:fs'
import path from 'node:path'
import { type StopDetails, stopDetailsSchema } from '@kelo/validation'
import { z } from 'zod'
import { errorCode } from '../../shared/errors.ts'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE, writeFileAtomicSync } from '../util/atomicFile.ts'
import { timeOrderedId } from '../util/timeOrderedId.ts'

/** All that a stopped recording needs besides its audio to become a meeting. */
export interface StopRecord extends StopDetails {
  /** Chosen at the stop, so that it becomes one meeting however often that is begun anew. */
  meetingId: string
  stopMs: number
  /** Of both tracks, so that a part of them never passes for the whole. */
  trackBytes?: number
}

const storedRecordSchema = stopDetailsSchema.extend({
  meetingId: z.string(),
  stopMs: z.number(),
  trackBytes: z.number().optional(),
})

const RECORD = '.json'
/** What the record is renamed to once nobody needs the audio here any more. */
const RELEASED = '.done'

export function newStopRecord(details: unknown = {}): StopRecord {
  return { ...stopDetailsSchema.parse(details), meetingId: timeOrderedId('m'), stopMs: Date.now() }
}

/** All files of a recording are named after its WAV, as "recording-7.mic.webm" is. */
const stemOf = (file: string) => path.basename(file).split('.')[0] ?? ''

const logFailure = (error: unknown) =>
  console.error(`Kelo: temp WAV cleanup failed (${errorCode(error)})`)

export type StoppedRecordings = ReturnType<typeof createStoppedRecordings>

/**
 * The recordings that the main process has been handed and owes the user as meetings. Each has a
 * record beside its audio, which may be deleted only after that record has been released.
 */
export function createStoppedRecordings(folder: string) {
  /** The stops of this run that have not come to their end, by the stem of their files. */
  const underWay = new Map<string, StopRecord>()
  /** Those for which this run could do nothing. */
  const left = new Set<string>()
  /** Those whose loss the user has confirmed. */
  const discarded = new Set<string>()
  /** On the clock that nobody sets. */
  let discardedAt = Number.NEGATIVE_INFINITY

  const fileOf = (stem: string, ending: string) => path.join(folder, stem + ending)

  function filesByStem(): Map<string, string[]> {
    try {
      return Map.groupBy(fs.readdirSync(folder), stemOf)
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') logFailure(error)
      return new Map()
    }
  }

  function release(stem: string): void {
    underWay.delete(stem)
    try {
      fs.renameSync(fileOf(stem, RECORD), fileOf(stem, RELEASED))
    } catch (error) {
      // The next start finds the meeting with its audio, and deletes the copy then.
      if (errorCode(error) !== 'ENOENT') logFailure(error)
    }
  }

  function write(stem: string, record: StopRecord): void {
    fs.mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    const options = { mode: PRIVATE_FILE_MODE }
    writeFileAtomicSync(fileOf(stem, RECORD), JSON.stringify(record), options)
  }

  function recordOf(stem: string): StopRecord | undefined {
    // A full disk may have kept it, or its last change, from being written.
    const known = underWay.get(stem)
    if (known) return known
    try {
      return storedRecordSchema.parse(JSON.parse(fs.readFileSync(fileOf(stem, RECORD), 'utf8')))
    } catch {
      return undefined
    }
  }

  /** What cannot be deleted now, as Windows has it with an open file, waits for the next start. */
  function removeFiles(stem: string, names: string[] = []): void {
    const audio = names.filter((name) => name !== stem + RELEASED)
    try {
      // The mark goes last: without it, a file that is left over would look wanted.
      for (const name of [...audio, stem + RELEASED]) {
        fs.rmSync(path.join(folder, name), { force: true })
      }
    } catch (error) {
      logFailure(error)
    }
  }

  return {
    folder,

    /** From now on the main process answers for this recording. A later record replaces it. */
    accept(wavPath: string, record: StopRecord): void {
      const stem = stemOf(wavPath)
      underWay.set(stem, record)
      write(stem, record)
    },

    recordOf: (wavPath: string) => recordOf(stemOf(wavPath)),

    /** The project has been renamed, or deleted in favour of the other one. */
    moveToProject(from: string, to: string): void {
      for (const stem of new Set([...underWay.keys(), ...filesByStem().keys()])) {
        const record = recordOf(stem)
        if (record?.project !== from) continue
        const moved = { ...record, project: to }
        if (underWay.has(stem)) underWay.set(stem, moved)
        try {
          write(stem, moved)
        } catch (error) {
          logFailure(error)
        }
      }
    },

    /** The audio is stored or unwanted, although a worker may still be reading it. */
    release: (wavPath: string): void => release(stemOf(wavPath)),

    remove(wavPath: string): void {
      const stem = stemOf(wavPath)
      release(stem)
      removeFiles(stem, filesByStem().get(stem))
    },

    /** This run can do no more. The next start finds everything in its place. */
    leave(wavPath: string): void {
      underWay.delete(stemOf(wavPath))
      left.add(stemOf(wavPath))
    },

    isAnyUnderWay: () => underWay.size > 0,

    /** The user has confirmed the loss of all that has been recorded so far. */
    discardAll(): StopRecord[] {
      discardedAt = performance.now()
      const records = [...underWay.values()]
      for (const stem of [...underWay.keys()]) {
        discarded.add(stem)
        release(stem)
      }
      return records
    },

    isDiscarded: (wavPath: string) => discarded.has(stemOf(wavPath)),

    /** Whether it was being recorded at that confirmation, and its tracks arrive only now. */
    arrivesDiscarded: ({ elapsedSec }: StopRecord) =>
      // The page gives whole seconds.
      performance.now() - (elapsedSec + 1) * 1000 <= discardedAt,

    /** Deletes all that nobody is owed. */
    purge(): void {
      for (const [stem, names] of filesByStem()) {
        const isOwed = names.includes(stem + RECORD) || underWay.has(stem) || left.has(stem)
        if (!isOwed) removeFiles(stem, names)
      }
      // Refused unless it is empty.
      if (filesByStem().size === 0 && fs.existsSync(folder)) fs.rmdirSync(folder)
    },

    /** What an earlier run was cut off from: the WAVs that it owed, made or not, and other files. */
    takeLeftovers(): { owed: string[]; unknown: string[] } {
      const owed: string[] = []
      const unknown: string[] = []
      for (const [stem, names] of filesByStem()) {
        if (recordOf(stem)) owed.push(fileOf(stem, '.wav'))
        else if (names.includes(stem + RELEASED)) removeFiles(stem, names)
        else unknown.push(...names.map((name) => path.join(folder, name)))
      }
      return { owed, unknown }
    },
  }
}
