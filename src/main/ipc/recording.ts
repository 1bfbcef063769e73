import type { WavTracks } from '@kelo/shared-types'
import {
  type RecordingStatus,
  recordingStatusCoreSchema,
  recordingStatusSchema,
  stopDetailsSchema,
} from '@kelo/validation'
import { z } from 'zod'
import type { StoppedTracks } from '../../shared/api/index.ts'
import type { OpenPage } from '../shell/shell.ts'

/** Bounds the memory that one request can make the main process hold. */
const MAX_TRACK_BYTES = 2 * 1024 ** 3

export interface RecordingReport extends RecordingStatus {
  page?: OpenPage
}

export interface RecordingStore {
  persist(recording: StoppedTracks): Promise<WavTracks>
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
  })
  // Notes are worth keeping even when nothing was heard.
  .refine(({ system, mic, details }) => system?.byteLength || mic?.byteLength || details)

export function parseStoppedTracks(payload: unknown): StoppedTracks {
  const recording = stoppedTracksSchema.safeParse(payload)
  if (!recording.success) throw new Error('Kelo IPC: invalid persistRecording payload')
  return recording.data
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
