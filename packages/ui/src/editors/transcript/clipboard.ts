import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { type TurnAttrs, turnOf } from './runs.ts'

/**
 * An attribute that goes along with a copied turn, and comes back only into the text it was copied
 * from. In any other, a speaker's id means somebody else, and foreign text must not pose as a turn.
 */
export const copiedAttribute = (name: keyof TurnAttrs, textId: () => string) => ({
  default: null,
  renderHTML: (turn: Record<string, unknown>) => ({
    [`data-${name}`]: turn[name],
    'data-text-id': textId(),
  }),
  parseHTML: (paragraph: HTMLElement) =>
    paragraph.dataset.textId === textId() ? paragraph.getAttribute(`data-${name}`) : null,
})

const turnsIn = (slice: Slice) => new Set(slice.content.content.map((one) => turnOf(one).segmentId))

/** Some words of a turn are only text, which can be given to another speaker by moving it. */
function withoutPartialTurn(slice: Slice, { selection: { $from, $to } }: EditorState): Slice {
  const isWhole = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  if (isWhole || turnsIn(slice).size > 1) return slice
  const asText = (paragraph: Node) =>
    paragraph.type.create(null, paragraph.content, paragraph.marks)
  const content = Fragment.fromArray(slice.content.content.map(asText))
  return new Slice(content, slice.openStart, slice.openEnd)
}

/** Puts copied turns between the words around the caret, where they keep their speakers. */
function pasteTurns(state: EditorState, slice: Slice): Transaction | null {
  const [firstId] = turnsIn(slice)
  const tr = state.tr.deleteSelection()
  const { $from } = tr.selection
  const { parent, parentOffset } = $from
  // Back in the place that they were cut from, both ends join what is left of their turns.
  if (!firstId || $from.depth !== 1 || turnOf(parent).segmentId === firstId) return null
  if (slice.content.childCount === 1 && parent.content.size > 0) return null

  const isInside = parentOffset > 0 && parentOffset < parent.content.size
  if (isInside) tr.split($from.pos)
  const start = parentOffset > 0 ? $from.pos + 1 : $from.before()
  tr.replaceWith(start, parent.content.size > 0 ? start : $from.after(), slice.content)
  const end = start + slice.content.size
  // The turn that a cut had begun in the middle of is whole again.
  const { lastChild } = slice.content
  const wasCut = lastChild && turnOf(lastChild).segmentId === turnOf(parent).segmentId
  if (wasCut && parentOffset === 0 && parent.content.size > 0) tr.join(end)
  return tr.setSelection(TextSelection.create(tr.doc, end - 1))
}

export const turnClipboard = () =>
  new Plugin({
    props: {
      transformCopied: (slice, view) => withoutPartialTurn(slice, view.state),
      handlePaste(view, _event, slice) {
        const tr = pasteTurns(view.state, slice)
        if (tr) view.dispatch(tr.scrollIntoView())
        return tr !== null
      },
    },
  })
