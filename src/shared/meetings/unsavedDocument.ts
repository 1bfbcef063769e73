import type { MeetingNote } from '@kelo/shared-types'
import { clockTime } from '../time.ts'
import { formatDate } from './meetingDate.ts'

interface UnsavedStop {
  title?: string
  notes: readonly MeetingNote[]
  startMs: number
}

/** What was known of a recording that could not be stored, as Markdown that Kelo can import. */
export function unsavedDocument(
  { title = '', notes, startMs }: UnsavedStop,
  noteLine: (note: MeetingNote) => string,
): string {
  const start = new Date(startMs)
  const lines = notes.map(noteLine).join('\n')
  return [`# ${title}`, `${formatDate(start)} ${clockTime(start)}`, lines].join('\n\n').trimEnd()
}
