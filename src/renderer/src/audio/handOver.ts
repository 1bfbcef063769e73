import type { RecordingBuffers, WavTracks } from '@kelo/shared-types'
import type { StopDetails } from '@kelo/validation'
import type { CaptureBridge } from '../../../shared/api/index.ts'

/** About an hour. A message of 2 GiB would crash the page, and no buffer is that long. */
const PART_BYTES = 64 * 1024 ** 2

export interface RecordedTracks {
  system?: Blob
  mic?: Blob
  details?: StopDetails
}

const bytesOf = async (part: Blob) => new Uint8Array(await part.arrayBuffer())

/**
 * Sends a stopped recording to the main process, all but the end of a long one in parts ahead. These
 * come from both tracks in turn: a crash amid them costs the end of the meeting, and not a voice.
 */
export async function handOver(
  bridge: Pick<CaptureBridge, 'persistTrackPart' | 'persistRecording'>,
  { details, ...tracks }: RecordedTracks,
): Promise<WavTracks> {
  const recordingId = crypto.randomUUID()
  const ends: RecordingBuffers = {}
  const longest = Math.max(tracks.system?.size ?? 0, tracks.mic?.size ?? 0)
  for (let from = 0; from < longest; from += PART_BYTES) {
    const to = from + PART_BYTES
    for (const source of ['system', 'mic'] as const) {
      const track = tracks[source]
      if (!track || track.size <= from) continue
      const bytes = await bytesOf(track.slice(from, to))
      if (longest <= to) ends[source] = bytes
      else await bridge.persistTrackPart({ recordingId, source, bytes, details })
    }
  }
  return bridge.persistRecording({ ...ends, details, recordingId })
}
