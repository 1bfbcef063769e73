/*
 * Defines the document that the notes editor works on, and converts it from and to the plain list
 * of notes. notesToDoc makes one block of each note and adds an empty one; docToNotes goes back
 * and drops the blank ones, so the added note stays out of the list. A line break is a node in
 * between and "\n" in the list.
 */
import type { MeetingNote, NoteType } from '@kelo/shared-types'
import { type Fragment, type Node, Schema } from '@tiptap/pm/model'
import { HARD_BREAK, joinLines, textNodes } from '../document.ts'

export type NotesEditorNote = MeetingNote
export type Notes = readonly NotesEditorNote[]

export interface NoteAttrs {
  id: string | null
  atSec: number | null
  type: NoteType | null
  /** Begun in this editor or emptied here, so its next first character sets its time. */
  fresh: boolean
  /** A typed prefix has already set its type. */
  prefixed: boolean
}

export const notesSchema = new Schema({
  nodes: {
    doc: { content: 'note+' },
    note: {
      content: 'inline*',
      selectable: false,
      attrs: {
        id: { default: null },
        atSec: { default: null },
        type: { default: null },
        fresh: { default: false },
        prefixed: { default: false },
      },
      parseDOM: [{ tag: 'div[data-notes-block]' }, { tag: 'p' }],
      // Writes no attributes, so a note parsed back from this HTML has no id, time or type.
      toDOM: () => ['div', { 'data-notes-block': '' }, 0],
    },
    text: { group: 'inline' },
    [HARD_BREAK]: {
      group: 'inline',
      inline: true,
      selectable: false,
      linebreakReplacement: true,
      // Lets textContent return the line breaks, which toNote relies on.
      leafText: () => '\n',
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
    },
  },
})

export function attrsOf(block: Node): NoteAttrs {
  const { id, atSec, type, fresh, prefixed } = block.attrs
  return { id, atSec, type, fresh, prefixed }
}

export const isEmpty = (block: Node) => block.content.size === 0

/** What counts against the budget: UTF-16 units, and one for each line break. */
export function docCharCount(doc: Node): number {
  // A block's own two boundaries are not in its content size: "ab", a break and "c" count 4.
  return doc.children.reduce((count, block) => count + block.content.size, 0)
}

export function inlineContent(text: string): Fragment {
  // "a\n\nb" gives three lines, the middle one without nodes, and so two breaks in a row.
  const lines = text.split(/\r\n?|\n/).map((line) => textNodes(notesSchema, line))
  return joinLines(notesSchema, lines)
}

export function freshNote(id: string): Node {
  return notesSchema.node('note', { id, fresh: true })
}

/** The notes, followed by an empty one in which the user starts the next. */
export function notesToDoc(notes: Notes, mintId: () => string): Node {
  const blocks = notes.map(({ id, text, type = null, atSec = null }) =>
    notesSchema.node('note', { id, type, atSec }, inlineContent(text)),
  )
  // The schema demands at least one note, which the empty one provides for an empty list.
  return notesSchema.node('doc', null, [...blocks, freshNote(mintId())])
}

export function toNote(block: Node): NotesEditorNote {
  const { id, type, atSec } = attrsOf(block)
  // A null type or time becomes a missing key, since notesEqual tells null from undefined.
  return {
    id: id ?? '',
    text: block.textContent,
    ...(type !== null && { type }),
    ...(atSec !== null && { atSec }),
  }
}

export function docToNotes(doc: Node): NotesEditorNote[] {
  return doc.children.map(toNote).filter(({ id, text }) => id !== '' && text.trim() !== '')
}

export function notesEqual(a: Notes, b: Notes): boolean {
  return (
    a.length === b.length &&
    a.every(({ id, text, type, atSec }, index) => {
      const other = b[index]
      return id === other?.id && text === other.text && type === other.type && atSec === other.atSec
    })
  )
}
