import { z } from 'zod'
import { id } from '../fields.ts'
import type { ValidationMessageKey } from '../messages.ts'
import { composedText } from '../text.ts'
import { ingestNotes } from './ingest.ts'
import {
  NOTE_AT_SEC_MAX,
  NOTE_TYPES,
  NOTES_MAX_COUNT,
  NOTES_MAX_TOTAL_CHARS,
  notesCharCount,
} from './rules.ts'

export const NOTES_OVER_BUDGET = 'validation.notesOverBudget' satisfies ValidationMessageKey

export const noteAtSec = z.int().min(0).max(NOTE_AT_SEC_MAX)
export const noteType = z.enum(NOTE_TYPES)

export const meetingNoteSchema = z.object({
  id,
  text: composedText(1, NOTES_MAX_TOTAL_CHARS)
    .refine((value) => !value.includes('\r'), 'note text must not contain CR')
    .refine((value) => value.trim() !== '', 'note text must not be blank'),
  type: noteType.optional(),
  atSec: noteAtSec.optional(),
})

function withinBudget<Note extends z.ZodType<{ text: string }>>(note: Note) {
  return z
    .array(note)
    .max(NOTES_MAX_COUNT)
    .refine((notes) => notesCharCount(notes) <= NOTES_MAX_TOTAL_CHARS, NOTES_OVER_BUDGET)
}

/** Notes as they go along with a summary request: without their ids. */
export const summaryNotesSchema = withinBudget(meetingNoteSchema.omit({ id: true }))
export type AgentSummaryNote = z.output<typeof summaryNotesSchema>[number]

/** The strict reader: a list that breaks any rule is refused whole. */
export const meetingNotesSchema = withinBudget(meetingNoteSchema).refine(
  (notes) => new Set(notes.map((note) => note.id)).size === notes.length,
  'duplicate note id',
)

/** The notes of a Stop request. It never refuses, since a refusal would lose the recording. */
export const stopNotes = z
  .unknown()
  .optional()
  .transform((value) => {
    let minted = 0
    return ingestNotes(value, () => `note-${++minted}`)
  })
