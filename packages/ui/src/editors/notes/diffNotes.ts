import type { Notes } from './model.ts'

/** What kinds of edit lie between two lists. A merged note is gone while its text lives on. */
export function diffNotes(before: Notes, after: Notes) {
  const now = new Map(after.map((note) => [note.id, note]))
  const known = new Set(before.map((note) => note.id))
  const goneTexts = before.filter((note) => !now.has(note.id)).map((note) => note.text.trim())
  const livesOn = (text: string) => text !== '' && after.some((note) => note.text.includes(text))

  return {
    added: after.some((note) => !known.has(note.id)),
    removed: !goneTexts.every(livesOn),
    merged: goneTexts.some(livesOn),
    retyped: before.some((note) => now.has(note.id) && now.get(note.id)?.type !== note.type),
  }
}
