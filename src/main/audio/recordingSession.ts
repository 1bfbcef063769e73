import fs from 'node:fs'
import path from 'node:path'
import { RECORDING_HELD_MARK, type WavTracks, WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import type { StopDetails } from '@kelo/validation'
import { errorCode, errorMessage } from '../../shared/errors.ts'
import type { Paths } from '../shell/shell.ts'
import { PRIVATE_FILE_MODE, renameWithRetry } from '../util/atomicFile.ts'
import { syncFile } from '../util/copyFile.ts'
import { convertTracks } from './convertTracks.ts'
import { requireFfmpeg, SAMPLE_RATE } from './ffmpeg.ts'
import { createRescue, type Rescue, type RescuedFile } from './rescue.ts'
import {
  createStoppedRecordings,
  newStopRecord,
  type StoppedRecordings,
  type StopRecord,
} from './stoppedRecordings.ts'
import type { TrackBytes, UnsavedRecordings } from './unsavedRecordings.ts'

export interface StoppedSound {
  system?: TrackBytes
  mic?: TrackBytes
  details?: StopDetails
}

interface RecordingSessionDeps {
  stopped: StoppedRecordings
  rescue: Rescue
  ffmpegPath: string | undefined
}

const SOURCES = ['system', 'mic'] as const
const RETRY_MS = 5000

const trackFile = (wavPath: string, source: (typeof SOURCES)[number]) =>
  wavPath.replace(/wav$/, `${source}.webm`)

/** Where recordings wait to become meetings. */
export function recordingsTempDir(tempDir: string): string {
  return path.join(tempDir, 'kelo-recordings')
}

/** Takes over what an older version has left in a folder that the system empties. */
export function adoptRecordings({ temp, formerTemp }: Pick<Paths, 'temp' | 'formerTemp'>): void {
  const former = formerTemp && recordingsTempDir(formerTemp())
  if (!former || !fs.existsSync(former)) return
  try {
    fs.cpSync(former, recordingsTempDir(temp()), { recursive: true })
    fs.rmSync(former, { recursive: true })
  } catch (error) {
    console.error(`Kelo: could not take over old recordings (${errorCode(error)})`)
  }
}

interface RecordingsDeps {
  /** The temporary recordings folder; created when first needed. */
  tempDir: string
  ffmpegPath: string | undefined
  unsavedRecordings: UnsavedRecordings
}

export function openRecordings({ tempDir, ffmpegPath, unsavedRecordings }: RecordingsDeps) {
  const stopped = createStoppedRecordings(tempDir)
  const rescue = createRescue({ stopped, unsavedRecordings })
  return { stopped, rescue, session: new RecordingSession({ stopped, rescue, ffmpegPath }) }
}

/** Turns the captured tracks of finished recordings into WAV files. Calls may overlap. */
export class RecordingSession {
  readonly #deps: RecordingSessionDeps
  #sequence = 0
  #lastWav: string | null = null

  constructor(deps: RecordingSessionDeps) {
    this.#deps = deps
  }

  /**
   * Tracks that cannot be converted are kept among the unsaved recordings. On a full disk they wait
   * in memory, as notes do, and `onWrittenLate` is called once they are beside `wavPath`.
   */
  async persist(
    { details, ...buffers }: StoppedSound,
    onWrittenLate: (wavPath: string) => void = () => {},
  ): Promise<WavTracks> {
    const { stopped } = this.#deps
    const parts = SOURCES.flatMap((source) => buffers[source] ?? [])
    const trackBytes = parts.reduce((sum, { length }) => sum + length, 0)
    const record = { ...newStopRecord(details), trackBytes }
    if (stopped.arrivesDiscarded(record)) throw new Error(WORKER_CANCELLED_MSG)

    const wavPath = path.join(stopped.folder, `recording-${Date.now()}-${this.#sequence++}.wav`)
    // FFmpeg aborts on an empty track, which is what Windows delivers when nothing played.
    const tracks = SOURCES.flatMap((source): RescuedFile[] => {
      const bytes = buffers[source]
      return bytes?.length ? [{ file: trackFile(wavPath, source), bytes }] : []
    })

    const write = async () => {
      // Its project may have been renamed since.
      stopped.accept(wavPath, stopped.recordOf(wavPath) ?? record)
      for (const track of tracks) {
        if (!track.bytes) continue
        await fs.promises.writeFile(track.file, track.bytes, { mode: PRIVATE_FILE_MODE })
        track.bytes = undefined
      }
    }
    const writeLater = () => {
      const retry = () => {
        if (!stopped.isDiscarded(wavPath)) write().then(() => onWrittenLate(wavPath), writeLater)
      }
      setTimeout(retry, RETRY_MS).unref()
    }

    try {
      await write()
      return await this.#mix(wavPath, record, tracks)
    } catch (error) {
      const failure = await this.#deps.rescue(wavPath, record, tracks, error)
      if (errorMessage(failure).endsWith(RECORDING_HELD_MARK)) writeLater()
      throw failure
    }
  }

  /** Finishes what a crash has cut off, and says whether it had come before the last byte. */
  async resume(wavPath: string, record: StopRecord): Promise<{ isPart: boolean }> {
    if (fs.existsSync(wavPath)) return { isPart: false }
    const files = SOURCES.map((source) => trackFile(wavPath, source))
    const writtenBytes = files.reduce((sum, file) => sum + sizeOf(file), 0)
    const tracks = files.filter((file) => sizeOf(file) > 0).map((file) => ({ file }))
    try {
      await this.#mix(wavPath, record, tracks)
    } catch (error) {
      throw await this.#deps.rescue(wavPath, record, tracks, error)
    }
    return { isPart: writtenBytes < (record.trackBytes ?? 0) }
  }

  async #mix(wavPath: string, record: StopRecord, tracks: RescuedFile[]) {
    const files = tracks.map(({ file }) => file)
    // Under its own name the WAV is always whole. FFmpeg can outlive a crash of Kelo, and would
    // go on writing into a file that the next start shares with it.
    const partial = wavPath.replace(/wav$/, `partial-${process.pid}.wav`)
    if (files.length === 0) throw new Error('No audio captured')
    const sources = SOURCES.map((source) => ({
      file: trackFile(wavPath, source),
      startSec: record.startsSec?.[source] ?? 0,
    }))
    const recorded = sources.filter(({ file }) => files.includes(file))
    const ffmpeg = requireFfmpeg(this.#deps.ffmpegPath)
    await convertTracks(ffmpeg, recorded, partial, record.elapsedSec)
    await syncFile(partial)
    await renameWithRetry(partial, wavPath)
    await Promise.all(files.map(discard))
    this.#lastWav = wavPath
    return { path: wavPath, sampleRate: SAMPLE_RATE }
  }

  /** The WAV that was completed last. With two recordings in flight it may be the other one's. */
  currentWav(): string | null {
    return this.#lastWav
  }
}

const sizeOf = (file: string) => fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0

/** A leftover goes with the recording's other files, so it is no reason to fail. */
async function discard(file: string): Promise<void> {
  await fs.promises.rm(file, { force: true }).catch(() => {})
}
