import fs from 'node:fs'
import path from 'node:path'
import { type StopDetails, stopDetailsSchema } from '@kelo/validation'
import { z } from 'zod'
import { errorCode } from '../../shared/errors.ts'
import type { Setback } from '../../shared/setbacks.ts'
import type { Paths } from '../shell/shell.ts'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE, writeFileAtomicSync } from '../util/atomicFile.ts'
import { moveFile } from '../util/copyFile.ts'
import { timeOrderedId } from '../util/timeOrderedId.ts'
import type { TrackBytes } from './unsavedRecordings.ts'

/** The tracks of a recording as they arrive, with all that the page knows of it. */
export interface StoppedSound {
  system?: TrackBytes
  mic?: TrackBytes
  details?: StopDetails
}

/** All that a recording needs besides its sound to become a meeting. */
export interface StopRecord extends StopDetails {
  /**
   * "stopped": it is on its way since the user's stop, or no disk has its sound yet, so a quit asks
   * first. "waiting": it lies safely on the disk, for a later try or the next start. "done" and
   * "discarded": its files only have to go.
   */
  state: 'stopped' | 'waiting' | 'done' | 'discarded'
  /** Chosen at the stop, so that it becomes one meeting however often that is begun anew. */
  meetingId: string
  stopMs: number
  /** Of both tracks, so that a part of them never passes for the whole. */
  trackBytes?: number
  /** Kelo or the page ended before the last of the sound had arrived. */
  isPart?: boolean
}

/** What became of a recording. */
export interface Ending {
  /** "discarded": by the user's word, or else there was nothing in it. */
  fate: 'saved' | 'discarded' | Setback
  /** Why it is not what the user wanted. */
  cause?: unknown
}

/** A recording that is not in the library yet. */
export interface StoppedRecording {
  readonly wavPath: string
  record: StopRecord
  /** By the file that each is meant for, until the disk has taken them all. */
  tracks?: ReadonlyMap<string, TrackBytes>
  /** Reached, or under way. */
  ending?: Promise<Ending>
}

/**
 * Of an earlier run. A recording that was "stopped" is "waiting" now, as no page waits for it any more,
 * and earlier versions wrote no state.
 */
const storedRecordSchema = stopDetailsSchema.omit({ jobId: true }).extend({
  state: z.enum(['waiting', 'done', 'discarded']).catch('waiting'),
  meetingId: z.string(),
  stopMs: z.number(),
  trackBytes: z.number().optional(),
  isPart: z.boolean().optional(),
})

/** Not the copies that FFmpeg was still at work on. */
const WHOLE_SOUND = /^[^.]+(\.(system|mic))?\.(wav|webm)$/

export function newStopRecord(details: unknown = {}): StopRecord {
  const meetingId = timeOrderedId('m')
  return { ...stopDetailsSchema.parse(details), state: 'stopped', meetingId, stopMs: Date.now() }
}

const isOwed = ({ record: { state } }: StoppedRecording) =>
  state === 'stopped' || state === 'waiting'

export const stoppedRecordingsDir = (userDataDir: string) =>
  path.join(userDataDir, 'stopped-recordings')

/** Takes over what earlier versions kept in folders that are there to be emptied. */
export async function adoptRecordings({
  userData,
  temp,
  formerTemp = temp,
}: Pick<Paths, 'userData' | 'temp' | 'formerTemp'>): Promise<void> {
  const folder = stoppedRecordingsDir(userData())
  for (const former of [temp(), formerTemp()].map((dir) => path.join(dir, 'kelo-recordings'))) {
    if (!fs.existsSync(former)) continue
    try {
      await fs.promises.mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
      for (const name of await fs.promises.readdir(former)) {
        await moveFile(path.join(former, name), path.join(folder, name))
      }
      await fs.promises.rmdir(former)
    } catch (error) {
      console.error(`Kelo: could not take over old recordings (${errorCode(error)})`)
    }
  }
}

export type StoppedRecordings = ReturnType<typeof createStoppedRecordings>

/**
 * The recordings that the main process owes the user as meetings. All files of one are named after
 * its WAV, as "recording-7.mic.webm" is, and its record beside them outlives the run.
 */
export function createStoppedRecordings(folder: string) {
  const recordings = new Map<string, StoppedRecording>()

  function filesByWav(): Map<string, string[]> {
    const isThere = fs.statSync(folder, { throwIfNoEntry: false })?.isDirectory()
    const files = isThere ? fs.readdirSync(folder) : []
    return Map.groupBy(files, (file) => path.join(folder, `${file.split('.')[0]}.wav`))
  }

  function write({ wavPath, record }: StoppedRecording): void {
    fs.mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    const options = { mode: PRIVATE_FILE_MODE, flush: true }
    writeFileAtomicSync(wavPath.replace(/wav$/, 'json'), JSON.stringify(record), options)
  }

  function read(wavPath: string, files: string[]): StopRecord {
    try {
      const text = fs.readFileSync(wavPath.replace(/wav$/, 'json'), 'utf8')
      return storedRecordSchema.parse(JSON.parse(text))
    } catch {
      // Without its record, it is a recording all the same.
      const stopMs = Math.max(...files.map((file) => fs.statSync(path.join(folder, file)).mtimeMs))
      const isDone = files.some((file) => file.endsWith('.done'))
      return { ...newStopRecord(), stopMs, state: isDone ? 'done' : 'waiting' }
    }
  }

  /** What cannot be deleted now, as Windows has it with an open file, waits for the next start. */
  function remove(wavPath: string): void {
    try {
      // In this order the record goes last: without it, a file that is left over would look wanted.
      const files = (filesByWav().get(wavPath) ?? []).toSorted().reverse()
      for (const file of files) fs.rmSync(path.join(folder, file), { force: true })
    } catch (error) {
      console.error(`Kelo: temp WAV cleanup failed (${errorCode(error)})`)
    }
  }

  /** Holds in this run also when a full disk does not take it. */
  function update(recording: StoppedRecording, changes: Partial<StopRecord>): void {
    recording.record = { ...recording.record, ...changes }
    try {
      write(recording)
    } catch (error) {
      console.error(`Kelo: could not write down a stopped recording (${errorCode(error)})`)
    }
  }

  function add(recording: StoppedRecording): StoppedRecording {
    recordings.set(recording.wavPath, recording)
    return recording
  }

  return {
    folder,
    add,
    write,
    update,
    remove,
    get: (wavPath: string) => recordings.get(wavPath),
    owed: () => [...recordings.values()].filter(isOwed),
    /** Leaves them to the next start. */
    close: () => recordings.clear(),

    end(recording: StoppedRecording, state: 'done' | 'discarded'): void {
      recording.tracks = undefined
      update(recording, { state })
      remove(recording.wavPath)
    },

    soundOf: (wavPath: string) =>
      (filesByWav().get(wavPath) ?? [])
        .filter((file) => WHOLE_SOUND.test(file))
        .map((file) => path.join(folder, file))
        .filter((file) => fs.statSync(file).size > 0),

    /** Adds what earlier runs have left. */
    addLeftovers(): void {
      for (const [wavPath, files] of filesByWav()) {
        const leftover = { wavPath, record: read(wavPath, files) }
        if (isOwed(leftover)) add(leftover)
        else remove(wavPath)
      }
    },

    /** Deletes all that nobody is owed. */
    purge(): void {
      for (const wavPath of filesByWav().keys()) {
        const recording = recordings.get(wavPath)
        if (!recording || !isOwed(recording)) remove(wavPath)
      }
      if (fs.existsSync(folder) && fs.readdirSync(folder).length === 0) fs.rmdirSync(folder)
    },
  }
}
