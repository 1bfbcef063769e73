import { z } from 'zod'
import { id, jobId, participantCount, projectName } from '../fields.ts'
import { MEETING_TITLE_MAX } from '../limits.ts'
import { stopNotes } from '../notes/schemas.ts'
import { cutText, trimmedText } from '../text.ts'

const elapsedSec = z.int().min(0)
const trackStart = z.number().min(0).optional()

export const jobIdSchema = jobId

export const captureSourceSchema = z.literal('system+mic')
export type CaptureSource = z.output<typeof captureSourceSchema>

export const saveRecordingAudioOnlySchema = z.object({
  wavPath: z.string().min(1),
  project: projectName,
  elapsedSec,
  // A bad start time must not cost the user the recording.
  startedAtMs: z.number().optional().catch(undefined),
  title: trimmedText(0, MEETING_TITLE_MAX).optional(),
  notes: stopNotes,
})
export type SaveRecordingAudioOnlyRequest = z.output<typeof saveRecordingAudioOnlySchema>

export const transcribeSchema = saveRecordingAudioOnlySchema.extend({
  jobId,
  participantCount: participantCount.optional(),
})
export type TranscribeRequest = z.output<typeof transcribeSchema>

/**
 * What only the page knows of a recording that it has stopped. It comes with the tracks, so that
 * nothing more is needed from the page. A bad value must not cost the user the recording.
 */
export const stopDetailsSchema = z.object({
  title: z
    .string()
    .transform((title) => cutText(title.trim().normalize(), MEETING_TITLE_MAX))
    .optional()
    .catch(undefined),
  project: projectName.optional().catch(undefined),
  elapsedSec: elapsedSec.catch(0),
  startedAtMs: z.number().optional().catch(undefined),
  participantCount: participantCount.optional().catch(undefined),
  /** What the page knows the stop by. With it, the main process begins at once. */
  jobId: jobId.optional().catch(undefined),
  /** Whether the user wants the transcript at once. */
  transcribe: z.boolean().catch(true),
  notes: stopNotes,
  /** When each track's own time begins, in seconds of the recording. */
  startsSec: z.object({ system: trackStart, mic: trackStart }).optional().catch(undefined),
})
export type StopDetails = z.output<typeof stopDetailsSchema>

export const transcribeDeferredSchema = z.object({ meetingId: id, jobId })
export type TranscribeDeferredRequest = z.output<typeof transcribeDeferredSchema>

export const diarizeSchema = z.object({
  meetingId: id,
  /** Absent keeps the meeting's stored count; null stores the automatic choice. */
  participantCount: participantCount.optional(),
  jobId: jobId.optional(),
})

export const recordingStatusCoreSchema = z.object({
  phase: z.enum(['idle', 'recording', 'paused', 'processing', 'done']),
  elapsedSec,
})

export const recordingStatusSchema = recordingStatusCoreSchema.extend({
  project: projectName.optional(),
  participantCount: participantCount.optional(),
})
export type RecordingStatus = z.output<typeof recordingStatusSchema>
export type RecordingPhase = RecordingStatus['phase']
