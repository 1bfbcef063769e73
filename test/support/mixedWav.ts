/*
 * Writes the given bytes to the paths that `trackFile` derives, runs the real mixer on them and
 * returns the path of the WAV.
 */
import fs from 'node:fs'
import path from 'node:path'
import { mixTracks, SOURCES, trackFile } from '../../src/main/audio/mixTracks.ts'
import { testFfmpeg } from './media.ts'

interface Tracks {
  system?: Uint8Array
  mic?: Uint8Array
}

/** The WAV that a stop makes of these tracks, in `folder`. */
export async function mixedWav(
  folder: string,
  tracks: Tracks,
  details: Partial<Parameters<typeof mixTracks>[2]> = {},
): Promise<string> {
  const wavPath = path.join(folder, 'recording.wav')
  for (const source of SOURCES) {
    const bytes = tracks[source]
    if (bytes) fs.writeFileSync(trackFile(wavPath, source), bytes)
  }
  // `details` is spread last, so a caller's `elapsedSec` replaces the 0.
  await mixTracks(testFfmpeg(), wavPath, { elapsedSec: 0, ...details })
  return wavPath
}
