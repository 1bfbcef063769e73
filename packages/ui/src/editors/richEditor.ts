import { Editor, Extension, type Extensions } from '@tiptap/core'
import type { ResolvedPos, Schema, Slice } from '@tiptap/pm/model'
import { AllSelection, TextSelection } from '@tiptap/pm/state'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import type { Autosave } from './autosave.ts'

interface RichEditorOptions {
  host: HTMLElement
  extensions: Extensions
  editable: boolean
  attributes: Record<string, string>
  readPastedText(schema: Schema, text: string, $context: ResolvedPos): Slice
  clipboardProps?: EditorProps
}

function keepLinkShut(event: MouseEvent) {
  if (event.target instanceof Element && event.target.closest('a')) event.preventDefault()
}

/**
 * A screen reader puts the caret into a text, and the focus follows. The toolkit would answer the
 * focus by putting the caret back where it last was, and what is typed would go there.
 */
function adoptCaret(view: EditorView): void {
  const caret = getSelection()
  if (!caret?.anchorNode || !caret.focusNode) return
  if (![caret.anchorNode, caret.focusNode].every((node) => view.dom.contains(node))) return
  const anchor = view.posAtDOM(caret.anchorNode, caret.anchorOffset)
  const head = view.posAtDOM(caret.focusNode, caret.focusOffset)
  const { doc, selection, tr } = view.state
  if (anchor === selection.anchor && head === selection.head) return
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(anchor), doc.resolve(head))))
}

/** The toolkit's own Enter does nothing while everything is selected. */
const EnterReplacesAll = Extension.create({
  name: 'enterReplacesAll',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) =>
      editor.state.selection instanceof AllSelection && editor.commands.deleteSelection(),
  }),
})

/** What the transcript and the summary share: an empty editor whose links open nothing. */
export function createRichEditor(options: RichEditorOptions): Editor {
  const editor = new Editor({
    element: options.host,
    extensions: [...options.extensions, EnterReplacesAll],
    editable: options.editable,
    injectCSS: false,
    // Pasted text is read as Markdown once; the toolkit's looser rules would eat "2 * 3 * 4".
    enablePasteRules: false,
    editorProps: {
      attributes: options.attributes,
      // Tab leaves the editor, where the toolkit would nest a list item or add a row to a table.
      handleDOMEvents: { keydown: (_, { key }) => key === 'Tab', focus: adoptCaret },
      clipboardTextParser: (text, $context, _plain, view) =>
        options.readPastedText(view.state.schema, text, $context),
      ...options.clipboardProps,
    },
  })
  editor.view.dom.addEventListener('click', keepLinkShut)
  editor.view.dom.addEventListener('auxclick', keepLinkShut)
  return editor
}

/**
 * Commits whenever the focus leaves the editor or the page goes away, and every change made after
 * that: the browser's undo reaches back into a text that was left. The function that it returns
 * destroys the editor, after one last commit if asked.
 */
export function commitOnLeave(
  editor: Editor,
  { commit, stop }: Pick<Autosave<unknown>, 'commit' | 'stop'>,
): (save: boolean) => void {
  const listening = new AbortController()
  const { signal } = listening
  editor.view.dom.addEventListener('focusout', commit, { signal })
  window.addEventListener('pagehide', commit, { signal })
  editor.on('update', () => {
    if (!editor.isFocused) void commit()
  })

  return (save) => {
    listening.abort()
    if (save) void commit()
    stop()
    editor.destroy()
  }
}
