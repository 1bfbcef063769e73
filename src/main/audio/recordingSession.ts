import fs from 'node:fs'
import path from 'node:path'
import type { RecordingBuffers, WavTracks } from '@kelo/shared-types'
import { errorCode } from '../../shared/errors.ts'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE } from '../util/atomicFile.ts'
import { convertTracks } from './convertTracks.ts'
import { requireFfmpeg, SAMPLE_RATE } from './ffmpeg.ts'
import { rescuedError, type UnsavedRecordings } from './unsavedRecordings.ts'

interface RecordingSessionDeps {
  /** The temporary recordings folder; created when first needed. */
  tempDir: string
  ffmpegPath: string | undefined
  unsavedRecordings: UnsavedRecordings
}

interface Track {
  file: string
  bytes: Uint8Array
  isWritten: boolean
}

/** Where recordings wait to become meetings. A quit purges it. */
export function recordingsTempDir(systemTempDir: string): string {
  return path.join(systemTempDir, 'kelo-recordings')
}

/** Turns the captured tracks of finished recordings into WAV files. Calls may overlap. */
export class RecordingSession {
  readonly #deps: RecordingSessionDeps
  #sequence = 0
  #lastWav: string | null = null

  constructor(deps: RecordingSessionDeps) {
    this.#deps = deps
  }

  /** Tracks that cannot be converted are kept among the unsaved recordings. */
  async persist(buffers: RecordingBuffers): Promise<WavTracks> {
    const { tempDir, ffmpegPath } = this.#deps
    const stamp = `${Date.now()}-${this.#sequence++}`
    const output = path.join(tempDir, `recording-${stamp}.wav`)
    // FFmpeg aborts on an empty track, which is what Windows delivers when nothing played.
    const tracks = (['system', 'mic'] as const).flatMap((source): Track[] => {
      const bytes = buffers[source]
      const file = path.join(tempDir, `${source}-${stamp}.webm`)
      return bytes?.length ? [{ file, bytes, isWritten: false }] : []
    })
    if (tracks.length === 0) throw new Error('No audio captured')

    const files = tracks.map((track) => track.file)
    try {
      const ffmpeg = requireFfmpeg(ffmpegPath)
      await this.#write(tracks)
      await convertTracks(ffmpeg, files, output)
    } catch (error) {
      throw (await this.#rescue(tracks)) ? rescuedError(error) : error
    }

    await Promise.all(files.map(discard))
    this.#lastWav = output
    return { path: output, sampleRate: SAMPLE_RATE }
  }

  async cleanup(wavPath: string): Promise<void> {
    await fs.promises.rm(wavPath, { force: true })
  }

  /** The WAV that was completed last. With two recordings in flight it may be the other one's. */
  currentWav(): string | null {
    return this.#lastWav
  }

  async #write(tracks: Track[]): Promise<void> {
    await fs.promises.mkdir(this.#deps.tempDir, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    for (const track of tracks) {
      await fs.promises.writeFile(track.file, track.bytes, { mode: PRIVATE_FILE_MODE })
      track.isWritten = true
    }
  }

  /** Whether any of the audio is now among the unsaved recordings. */
  async #rescue(tracks: Track[]): Promise<boolean> {
    const { unsavedRecordings } = this.#deps
    let isRescued = false
    for (const { file, bytes, isWritten } of tracks) {
      try {
        if (isWritten) {
          await unsavedRecordings.move(file)
        } else {
          await discard(file)
          await unsavedRecordings.write(path.basename(file), bytes)
        }
        isRescued = true
      } catch (error) {
        console.error(`Kelo: could not keep an unsaved track (${errorCode(error)})`)
      }
    }
    return isRescued
  }
}

/** A leftover goes with the whole folder at quit, so it is no reason to fail a recording. */
async function discard(file: string): Promise<void> {
  await fs.promises.rm(file, { force: true }).catch(() => {})
}
