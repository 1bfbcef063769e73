import type { RecordingBuffers, WavTracks } from '@kelo/shared-types'
import {
  type RecordingStatus,
  recordingStatusCoreSchema,
  recordingStatusSchema,
} from '@kelo/validation'
import { z } from 'zod'

/** Bounds the memory that one request can make the main process hold. */
const MAX_TRACK_BYTES = 2 * 1024 ** 3

export interface RecordingStore {
  persist(buffers: RecordingBuffers): Promise<WavTracks>
}

const track = z
  .union([
    z.instanceof(Uint8Array),
    z.instanceof(ArrayBuffer).transform((buffer) => new Uint8Array(buffer)),
  ])
  .refine((bytes) => bytes.byteLength <= MAX_TRACK_BYTES)

const recordingBuffersSchema = z
  .object({ system: track.optional(), mic: track.optional() })
  .refine(({ system, mic }) => system?.byteLength || mic?.byteLength)

export function parseRecordingBuffers(payload: unknown): RecordingBuffers {
  const buffers = recordingBuffersSchema.safeParse(payload)
  if (!buffers.success) throw new Error('Kelo IPC: invalid persistRecording payload')
  return buffers.data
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
