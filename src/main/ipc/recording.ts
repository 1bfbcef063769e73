import type { WavTracks } from '@kelo/shared-types'
import {
  type RecordingStatus,
  recordingStatusCoreSchema,
  recordingStatusSchema,
  stopDetailsSchema,
} from '@kelo/validation'
import { z } from 'zod'
import type { StoppedTracks, TrackPart } from '../../shared/api/index.ts'
import type { StoppedSound } from '../audio/stoppedRecordings.ts'
import type { OpenPage } from '../shell/shell.ts'

/** Bounds the memory that one request can make the main process hold. */
const MAX_TRACK_BYTES = 2 * 1024 ** 3

export interface RecordingReport extends RecordingStatus {
  page?: OpenPage
}

export interface RecordingStore {
  persist(recording: StoppedSound): Promise<WavTracks>
  /** For what had arrived of a recording when its page crashed. */
  persistPart(recording: StoppedSound): Promise<unknown>
}

const track = z
  .union([
    z.instanceof(Uint8Array),
    z.instanceof(ArrayBuffer).transform((buffer) => new Uint8Array(buffer)),
  ])
  .refine((bytes) => bytes.byteLength <= MAX_TRACK_BYTES)

const stoppedTracksSchema = z
  .object({
    system: track.optional(),
    mic: track.optional(),
    details: stopDetailsSchema.optional(),
    recordingId: z.string().optional(),
  })
  // Notes are worth keeping even when nothing was heard.
  .refine(({ system, mic, details }) => system?.byteLength || mic?.byteLength || details)

const trackPartSchema = z.object({
  recordingId: z.string(),
  source: z.enum(['system', 'mic']),
  bytes: track,
  details: stopDetailsSchema.optional(),
})

function parseStoppedTracks(payload: unknown): StoppedTracks {
  const recording = stoppedTracksSchema.safeParse(payload)
  if (!recording.success) throw new Error('Kelo IPC: invalid persistRecording payload')
  return recording.data
}

/** Puts the tracks of long recordings together from the parts that came ahead. */
export function createTrackParts() {
  const parts = new Map<string, TrackPart[]>()

  function complete(payload: unknown): StoppedSound {
    const { recordingId = '', ...recording } = parseStoppedTracks(payload)
    const ahead = Map.groupBy(parts.get(recordingId) ?? [], ({ source }) => source)
    parts.delete(recordingId)
    const whole: StoppedSound = recording
    for (const [source, earlier] of ahead) {
      const last = recording[source]
      whole[source] = [...earlier.map(({ bytes }) => bytes), ...(last ? [last] : [])]
    }
    return whole
  }

  return {
    complete,

    keep(payload: unknown): void {
      const { success, data } = trackPartSchema.safeParse(payload)
      if (!success) throw new Error('Kelo IPC: invalid persistTrackPart payload')
      parts.set(data.recordingId, [...(parts.get(data.recordingId) ?? []), data])
    },

    /** What there is of the recordings whose rest will not come. */
    takeIncomplete: (): StoppedSound[] =>
      [...parts].map(([recordingId, [first]]) =>
        complete({ recordingId, details: first?.details ?? {} }),
      ),
  }
}

/**
 * A report with a bad optional field still counts for its phase: dropping it whole would leave a
 * stale phase behind, and that would switch off the quit guard in the middle of a recording.
 */
export function readRecordingStatus(payload: unknown): RecordingStatus | undefined {
  const full = recordingStatusSchema.safeParse(payload)
  if (full.success) return full.data

  const core = recordingStatusCoreSchema.safeParse(payload)
  console.warn(
    core.success
      ? 'Kelo IPC: recordingStatusChanged payload had invalid optional fields, kept phase/elapsedSec only (ipc_recording_status_partial)'
      : 'Kelo IPC: invalid recordingStatusChanged payload (ipc_recording_status_invalid)',
  )
  return core.data
}
