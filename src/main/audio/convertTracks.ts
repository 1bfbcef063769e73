import fs from 'node:fs'
import path from 'node:path'
import { FfmpegExitError, runFfmpeg, SPEECH_FORMAT_ARGS } from './ffmpeg.ts'
import { mixInTime, type Track } from './trackTimes.ts'

/** `sound` is what FFmpeg's arguments make of its inputs. A failure leaves no partial output. */
async function write(ffmpeg: string, sound: string[], output: string): Promise<void> {
  try {
    await runFfmpeg(ffmpeg, [...sound, ...SPEECH_FORMAT_ARGS, '-y', output])
  } catch (error) {
    await fs.promises.rm(output, { force: true })
    throw error
  }
}

const isReadable = (ffmpeg: string, { file }: Track) =>
  runFfmpeg(ffmpeg, ['-i', file, '-f', 'null', '-']).then(
    () => true,
    () => false,
  )

/** Converts each track alone and makes the output of those that FFmpeg can read, if any. */
async function salvage(
  ffmpeg: string,
  tracks: Track[],
  output: string,
  awakeSec: number,
): Promise<boolean> {
  const readable: Track[] = []
  try {
    for (const track of tracks) {
      const wav = { ...track, file: `${track.file}.wav` }
      try {
        await write(ffmpeg, ['-i', track.file], wav.file)
        readable.push(wav)
      } catch (error) {
        // On a full disk, only a short track may fit, and the other one must not be given up for it.
        if (await isReadable(ffmpeg, track)) throw error
        console.warn(`Kelo: could not convert the track ${path.basename(track.file)}`)
      }
    }
    if (readable.length === 0) return false
    await write(ffmpeg, await mixInTime(ffmpeg, readable, awakeSec), output)
    return true
  } catch {
    // The caller reports the failure of the first mix, which says more about the cause.
    return false
  } finally {
    await Promise.all(readable.map(({ file }) => fs.promises.rm(file, { force: true })))
  }
}

/**
 * Makes one WAV of a recording's tracks, for `awakeSec` of which the computer was awake. A damaged
 * track does not take the other one with it.
 */
export async function convertTracks(
  ffmpeg: string,
  tracks: Track[],
  output: string,
  awakeSec: number,
) {
  try {
    await write(ffmpeg, await mixInTime(ffmpeg, tracks, awakeSec), output)
  } catch (error) {
    if (!(error instanceof FfmpegExitError)) throw error
    console.warn('Kelo: could not mix the recording; converting its tracks one by one')
    if (!(await salvage(ffmpeg, tracks, output, awakeSec))) throw error
  }
}
