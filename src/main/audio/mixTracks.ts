import fs from 'node:fs'
import type { StopDetails } from '@kelo/validation'
import { renameWithRetry } from '../util/atomicFile.ts'
import { syncFile } from '../util/copyFile.ts'
import { convertTracks } from './convertTracks.ts'
import { requireFfmpeg } from './ffmpeg.ts'

export const SOURCES = ['system', 'mic'] as const

/** Where a track lies until the WAV has been made of it. */
export const trackFile = (wavPath: string, source: (typeof SOURCES)[number]) =>
  wavPath.replace(/wav$/, `${source}.webm`)

const sizeOf = (file: string) => fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0

/** Makes the WAV of a recording's tracks, and gives their length in bytes. */
export async function mixTracks(
  ffmpegPath: string | undefined,
  wavPath: string,
  { startsSec, elapsedSec }: Pick<StopDetails, 'startsSec' | 'elapsedSec'>,
): Promise<number> {
  // FFmpeg aborts on an empty track, which is what Windows delivers when nothing played.
  const tracks = SOURCES.map((source) => {
    const file = trackFile(wavPath, source)
    return { file, bytes: sizeOf(file), startSec: startsSec?.[source] ?? 0 }
  }).filter(({ bytes }) => bytes > 0)
  if (tracks.length === 0) throw new Error('No audio captured')

  // Under its own name the WAV is always whole. FFmpeg can outlive a crash of Kelo, and would
  // go on writing into a file that the next start shares with it.
  const partial = wavPath.replace(/wav$/, `partial-${process.pid}.wav`)
  await convertTracks(requireFfmpeg(ffmpegPath), tracks, partial, elapsedSec)
  await syncFile(partial)
  await renameWithRetry(partial, wavPath)
  // A leftover goes with the recording's other files, so it is no reason to fail.
  for (const { file } of tracks) await fs.promises.rm(file, { force: true }).catch(() => {})
  return tracks.reduce((sum, { bytes }) => sum + bytes, 0)
}
