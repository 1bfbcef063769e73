import type { MeetingNote, NoteType } from '@kelo/shared-types'
import { ID_MAX } from '../limits.ts'
import { cutText } from '../text.ts'

/** The budget on the text of all notes of one meeting together. */
export const NOTES_MAX_TOTAL_CHARS = 2500
/** Editors show their character counter from here on. */
export const NOTES_COUNTER_FROM = Math.round(NOTES_MAX_TOTAL_CHARS * 0.9)
export const NOTES_MAX_COUNT = NOTES_MAX_TOTAL_CHARS
export const NOTE_AT_SEC_MAX = 86_400
export const NOTE_ID_MAX = ID_MAX
export const NOTE_TYPES = ['task', 'agreement', 'question'] as const satisfies NoteType[]

/**
 * Letters are composed. Line breaks become LF and tabs spaces; lines lose trailing white space, the
 * text both ends.
 */
export function normalizeNoteText(raw: string): string {
  return raw
    .normalize()
    .replaceAll('\t', ' ')
    .split(/\r\n|[\r\n\u2028\u2029]/)
    .map((line) => line.trimEnd())
    .join('\n')
    .trim()
}

/** Timed notes by time, then the untimed ones. Ties keep their order. */
export function sortNotes<Note extends Pick<MeetingNote, 'atSec'>>(notes: readonly Note[]): Note[] {
  const rank = (note: Note) => note.atSec ?? Number.MAX_SAFE_INTEGER
  return notes.toSorted((a, b) => rank(a) - rank(b))
}

export function notesCharCount(notes: readonly Pick<MeetingNote, 'text'>[]): number {
  return notes.reduce((sum, note) => sum + note.text.length, 0)
}

/** Cuts the first note that does not fit and drops every note after it. */
export function clampNotesToBudget<Note extends Pick<MeetingNote, 'text'>>(
  notes: readonly Note[],
  budget = NOTES_MAX_TOTAL_CHARS,
): Note[] {
  const kept: Note[] = []
  let remaining = Math.max(0, budget)
  for (const note of notes) {
    if (note.text.length > remaining) {
      const text = cutText(note.text, remaining).trimEnd()
      if (text) kept.push({ ...note, text })
      break
    }
    kept.push(note)
    remaining -= note.text.length
  }
  return kept
}

/** The timecode of notes, segments and citations alike: "mm:ss", or "h:mm:ss" from one hour on. */
export function formatNoteTc(seconds: number): string {
  const total = Math.round(seconds)
  const hours = Math.floor(total / 3600)
  const clock = [Math.floor((total % 3600) / 60), total % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
  return hours > 0 ? `${hours}:${clock}` : clock
}
