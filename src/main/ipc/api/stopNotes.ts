import type { MeetingNote } from '@kelo/shared-types'
import { NOTES_MAX_TOTAL_CHARS, normalizeNoteText, stopDetailsSchema } from '@kelo/validation'
import type { z } from 'zod'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'

/** A detail that breaks a rule must not cost the user the recording, so its default stands in. */
function withRepairedDetails(payload: unknown) {
  const details = stopDetailsSchema.safeParse(payload).data
  return { ...Object(payload), ...details, project: details?.project ?? DEFAULT_PROJECT_NAME }
}

/** Like `parsed`, for a Stop request: its notes are repaired silently, so a loss is logged. */
export function parsedStop<Request extends { notes: MeetingNote[] }, Reply>(
  schema: z.ZodType<Request>,
  operation: (request: Request) => Reply,
) {
  return (payload: unknown) => {
    const request = schema.safeParse(withRepairedDetails(payload)).data
    if (!request) throw new Error('Kelo IPC: invalid stop request')
    logStopNotesIngest(fieldOf(payload, 'notes'), request.notes)
    return operation(request)
  }
}

/** Counts only: the text of a note never reaches the log. */
function logStopNotesIngest(received: unknown, kept: MeetingNote[]): void {
  if (received === undefined) return
  const isList = Array.isArray(received)
  if (isList && received.length === kept.length && textLength(received) <= NOTES_MAX_TOTAL_CHARS) {
    return
  }
  const count = isList ? received.length : 'non-array'
  console.warn(`Kelo: stop notes normalized — received ${count}, kept ${kept.length}`)
}

function textLength(items: unknown[]): number {
  return items
    .map((item) => fieldOf(item, 'text'))
    .filter((text) => typeof text === 'string')
    .reduce((sum, text) => sum + normalizeNoteText(text).length, 0)
}

function fieldOf(value: unknown, name: string): unknown {
  return typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined
}
