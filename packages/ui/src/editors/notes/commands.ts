import type { NoteType } from '@kelo/shared-types'
import { cutText } from '@kelo/validation'
import { type Command, type EditorState, TextSelection, type Transaction } from '@tiptap/pm/state'
import { blocksOf, HARD_BREAK } from '../document.ts'
import { attrsOf, docCharCount, freshNote, inlineContent, isEmpty, notesSchema } from './model.ts'

const PREFIX_TYPE = new Map<string, NoteType>([
  ['!', 'task'],
  ['+', 'agreement'],
  ['?', 'question'],
])

function putCaret(tr: Transaction, pos: number): Transaction {
  return tr.setSelection(TextSelection.create(tr.doc, pos))
}

/** Opens a note below or above the caret's, or splits that one. Never opens a second empty note. */
export function enterCommand(mintId: () => string): Command {
  return (state, dispatch) => {
    const tr = state.tr.deleteSelection()
    const { $from } = tr.selection
    if ($from.depth !== 1) return false
    const block = $from.parent
    const isEmptyAt = (offset: number) =>
      tr.doc.maybeChild($from.index(0) + offset)?.content.size === 0

    if (isEmpty(block)) {
      if (tr.docChanged) dispatch?.(tr)
      return true
    }

    if ($from.parentOffset === block.content.size) {
      if (!isEmptyAt(1)) tr.insert($from.after(), freshNote(mintId()))
      putCaret(tr, $from.after() + 1)
    } else if ($from.parentOffset > 0) {
      const attrs = { ...block.attrs, id: mintId(), fresh: false }
      tr.split($from.pos, 1, [{ type: block.type, attrs }])
    } else if (isEmptyAt(-1)) putCaret(tr, $from.before() - 1)
    else putCaret(tr.insert($from.before(), freshNote(mintId())), $from.pos)

    dispatch?.(tr.scrollIntoView())
    return true
  }
}

export const breakLine: Command = (state, dispatch) => {
  dispatch?.(state.tr.replaceSelectionWith(notesSchema.node(HARD_BREAK)).scrollIntoView())
  return true
}

/** At that edge of a note, joins it with its neighbour. The upper one keeps its id, time and type. */
function mergeAt(edge: 'start' | 'end'): Command {
  return (state, dispatch) => {
    const { $from, empty } = state.selection
    if (!empty || $from.depth !== 1 || $from.pos !== $from[edge]()) return false

    const boundary = edge === 'start' ? $from.before() : $from.after()
    if (boundary > 0 && boundary < state.doc.content.size) {
      dispatch?.(putCaret(state.tr.join(boundary), boundary - 1).scrollIntoView())
    }
    return true
  }
}

export const mergeBackward = mergeAt('start')
export const mergeForward = mergeAt('end')

/** Takes "!", "+" or "?" as the type of a new note, in place of its first character. */
export function prefixTransaction(state: EditorState, typed: string): Transaction | null {
  const type = PREFIX_TYPE.get(typed)
  const { $from, empty } = state.selection
  if (!type || !empty || $from.depth !== 1 || !isEmpty($from.parent)) return null

  const attrs = attrsOf($from.parent)
  if (!attrs.fresh || attrs.prefixed) return null
  return state.tr.setNodeMarkup($from.before(), undefined, { ...attrs, type, prefixed: true })
}

/** Puts as much of the text as the budget allows into the caret's note, line breaks included. */
export function pasteTransaction(state: EditorState, raw: string, maxChars: number): Transaction {
  const tr = state.tr.deleteSelection()
  const room = Math.max(0, maxChars - docCharCount(tr.doc))
  const text = cutText(raw.replace(/\r\n?|[\u2028\u2029]/g, '\n'), room)
  const { from } = tr.selection
  putCaret(tr.insert(from, inlineContent(text)), from + text.length)
  return tr.setMeta('uiEvent', 'paste').scrollIntoView()
}

export function setNoteType(id: string, type: NoteType | undefined): Command {
  return (state, dispatch) => {
    const block = blocksOf(state.doc).find(({ node }) => attrsOf(node).id === id)
    if (!block || attrsOf(block.node).type === (type ?? null)) return false
    dispatch?.(state.tr.setNodeAttribute(block.pos, 'type', type ?? null))
    return true
  }
}

/** As the focus leaves, an empty note at the end waits to be gone on in. */
export function cleanupTransaction(state: EditorState, mintId: () => string): Transaction {
  const tr = state.tr.setMeta('addToHistory', false)
  const last = blocksOf(state.doc).at(-1)

  if (last && !isEmpty(last.node)) tr.insert(tr.doc.content.size, freshNote(mintId()))
  else if (last && !attrsOf(last.node).fresh) {
    tr.setNodeMarkup(last.pos, undefined, {
      ...last.node.attrs,
      atSec: null,
      type: null,
      fresh: true,
    })
  }
  return tr
}
