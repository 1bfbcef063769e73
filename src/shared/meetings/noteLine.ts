import type { MeetingNote, NoteType } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'

/** A note as one Markdown list item: "- [02:10] (task) text", its further lines indented. */
export function noteExportLine(
  { atSec, type, text }: MeetingNote,
  typeWord: (type: NoteType) => string,
): string {
  const time = atSec === undefined ? '' : `[${formatNoteTc(atSec)}] `
  const word = type ? `(${typeWord(type)}) ` : ''
  return `- ${time}${word}${text.replaceAll('\n', '\n  ')}`
}
