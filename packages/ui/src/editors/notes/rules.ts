import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { blocksOf } from '../document.ts'
import { attrsOf, docCharCount, isEmpty, type NoteAttrs } from './model.ts'

/** Marks an empty change that makes the rules catch up after an input method's composition. */
export const SYNC_META = 'notesSync'
/** Marks an empty change that tells the rules that the user has left the editor. */
export const LEFT_META = 'notesLeft'

export interface NotesRules {
  maxChars(): number
  mintId(): string
  stampTime(): number | undefined
  isComposing(): boolean
}

function repairIds(tr: Transaction, mintId: () => string) {
  const seen = new Set<string | null>([null, ''])
  for (const { node, pos } of blocksOf(tr.doc)) {
    const { id } = attrsOf(node)
    if (seen.has(id)) tr.setNodeAttribute(pos, 'id', mintId())
    seen.add(id)
  }
}

/** A note's time is that of its first character or prefix, and goes when the note is emptied. */
function settled(block: Node, joined: boolean, rules: NotesRules): NoteAttrs {
  const attrs = attrsOf(block)
  if (isEmpty(block) && !(attrs.fresh && attrs.prefixed)) {
    return { ...attrs, fresh: true, prefixed: false, atSec: null }
  }
  if (!attrs.fresh || attrs.atSec !== null) return attrs
  // Text that came by a join was not typed now.
  return joined ? { ...attrs, fresh: false } : { ...attrs, atSec: rules.stampTime() ?? null }
}

function settleTimes(tr: Transaction, joined: boolean, rules: NotesRules) {
  for (const { node, pos } of blocksOf(tr.doc)) {
    // Attribute by attribute, so that the text under the caret is not drawn again.
    for (const [name, value] of Object.entries(settled(node, joined, rules))) {
      if (node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
    }
  }
}

function dropEmptyNotes(tr: Transaction, caretIndex: number | undefined) {
  for (const { node, pos, index } of blocksOf(tr.doc).slice(0, -1).reverse()) {
    if (isEmpty(node) && index !== caretIndex) tr.delete(pos, pos + node.nodeSize)
  }
}

/** Deletes up to `count` characters before `to` within its note, and never half of an emoji. */
function deleteBefore(tr: Transaction, to: number, count: number) {
  const start = tr.doc.resolve(to).start()
  let from = Math.max(start, to - count)
  if (from >= to) return
  if (from > start && /^[\uDC00-\uDFFF]/.test(tr.doc.textBetween(from, to))) from -= 1
  tr.delete(from, to)
}

/** What was just entered before the caret goes first, then the ends of the notes from below. */
function clipExcess(tr: Transaction, maxChars: number) {
  const excess = () => docCharCount(tr.doc) - maxChars
  if (excess() <= 0) return
  if (tr.selection.$from.depth === 1) deleteBefore(tr, tr.selection.from, excess())
  for (const { node, pos } of blocksOf(tr.doc).reverse()) {
    deleteBefore(tr, pos + node.nodeSize - 1, excess())
  }
}

/** Holds the budget and keeps ids, times and empty notes in order. It lets a composition finish. */
export function notesRulesPlugin(rules: NotesRules): Plugin {
  return new Plugin({
    filterTransaction(tr, state) {
      if (!tr.docChanged || rules.isComposing() || isHistoryTransaction(tr)) return true
      return docCharCount(tr.doc) <= Math.max(rules.maxChars(), docCharCount(state.doc))
    },

    appendTransaction(batch, before, after) {
      const edited = batch.some((tr) => tr.docChanged)
      const synced = batch.some((tr) => tr.getMeta(SYNC_META))
      const left = batch.some((tr) => tr.getMeta(LEFT_META))
      if (!edited && !synced && !left && before.selection.eq(after.selection)) return null

      const { tr } = after
      repairIds(tr, rules.mintId)
      if (!rules.isComposing()) {
        settleTimes(tr, after.doc.childCount < before.doc.childCount, rules)
        // After an undo, a removal would leave the history's older changes in the wrong places.
        if (!batch.some(isHistoryTransaction)) {
          dropEmptyNotes(tr, left ? undefined : tr.selection.$head.index(0))
        }
        const grew = docCharCount(after.doc) > docCharCount(before.doc)
        if (grew || synced) clipExcess(tr, rules.maxChars())
      }
      return tr.docChanged ? tr : null
    },
  })
}
