import { z } from 'zod'
import { calendarEventRefSchema } from '../calendar/requests.ts'
import { isoCalendarDate, jobId, participantCount, projectName, startInstantMs } from '../fields.ts'
import { FILE_PATH_MAX, MAX_NOTE_DURATION_MIN, MEETING_TITLE_MAX } from '../limits.ts'
import { text, trimmedText } from '../text.ts'

const importedFile = z.object({
  // A command-line tool would take such a path for an option.
  path: text(1, FILE_PATH_MAX).refine(
    (path) => !path.startsWith('-'),
    "path must not start with '-'",
  ),
  title: trimmedText(1, MEETING_TITLE_MAX),
  project: projectName,
  linkEventRef: calendarEventRefSchema.optional(),
  /** Nobody has set the start, so an event at that time has nothing to do with the file. */
  undated: z.boolean().optional(),
})

export const importMediaSchema = importedFile.extend({
  jobId,
  participantCount: participantCount.optional(),
  startedAtMs: startInstantMs,
  /** False saves the audio alone, to be transcribed later. */
  transcribe: z.boolean().default(true),
})
export type ImportMediaRequest = z.output<typeof importMediaSchema>

export const addNoteSchema = importedFile
  .extend({
    date: isoCalendarDate.optional(),
    startedAtMs: startInstantMs.optional(),
    durationMin: z.int().min(1).max(MAX_NOTE_DURATION_MIN).optional(),
  })
  .refine(
    ({ startedAtMs, durationMin }) => (startedAtMs === undefined) === (durationMin === undefined),
    'startedAtMs and durationMin must be given together',
  )
export type AddNoteRequest = z.output<typeof addNoteSchema>
