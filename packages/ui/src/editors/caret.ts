import { Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorProps, EditorView } from '@tiptap/pm/view'

/** What the browser has selected: the same object until somebody selects anything else. */
function selectedRange(): Range | undefined {
  const selection = getSelection()
  return selection?.rangeCount ? selection.getRangeAt(0) : undefined
}

function adoptCaret(view: EditorView, range: Range): void {
  if (!view.dom.contains(range.commonAncestorContainer)) return
  const { doc, tr } = view.state
  const placeOf = (node: Node, offset: number) => doc.resolve(view.posAtDOM(node, offset))
  const selection = TextSelection.between(
    placeOf(range.startContainer, range.startOffset),
    placeOf(range.endContainer, range.endOffset),
  )
  // There the browser puts its caret by itself when the selection was elsewhere.
  if (!selection.eq(Selection.atStart(doc))) view.dispatch(tr.setSelection(selection))
}

/**
 * Has each focus bring back the editor's own caret. Only a screen reader selects a place in the text
 * first, and has the focus follow: that is then the caret.
 */
export function keepCaret(): NonNullable<EditorProps['handleDOMEvents']> {
  let left: Range | undefined
  return {
    blur() {
      left = selectedRange()
    },
    focus(view) {
      const range = selectedRange()
      if (range && range !== left) adoptCaret(view, range)
      // By itself the toolkit does so a moment later, and a key may come before that.
      view.focus()
    },
  }
}
