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

/** Sends a stopped recording to the main process, all but the end of a long track in parts ahead. */
export async function handOver(
  bridge: Pick<CaptureBridge, 'persistTrackPart' | 'persistRecording'>,
  { details, ...tracks }: RecordedTracks,
): Promise<WavTracks> {
  const recordingId = crypto.randomUUID()
  const ends: RecordingBuffers = {}
  for (const source of ['system', 'mic'] as const) {
    let rest = tracks[source]
    while (rest && rest.size > PART_BYTES) {
      const bytes = await bytesOf(rest.slice(0, PART_BYTES))
      await bridge.persistTrackPart({ recordingId, source, bytes, details })
      rest = rest.slice(PART_BYTES)
    }
    ends[source] = rest && (await bytesOf(rest))
  }
  return bridge.persistRecording({ ...ends, details, recordingId })
}
