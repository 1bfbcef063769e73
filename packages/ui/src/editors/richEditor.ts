import { Editor, Extension, type Extensions, isNodeEmpty } from '@tiptap/core'
import type { ResolvedPos, Schema, Slice } from '@tiptap/pm/model'
import { AllSelection } from '@tiptap/pm/state'
import type { EditorProps } from '@tiptap/pm/view'
import { type AutosaveDeps, createAutosave } from './autosave.ts'
import { keepCaret } from './caret.ts'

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

/** The blocks at both ends of a selection can be of kinds that no single split would suit. */
const EnterReplacesSelection = Extension.create({
  name: 'enterReplacesSelection',
  priority: 1000,
  addKeyboardShortcuts: () => ({
    Enter({ editor }) {
      const { selection } = editor.state
      const isAll = selection instanceof AllSelection
      if (!isAll && selection.$from.sameParent(selection.$to)) return false
      editor.commands.deleteSelection()
      // What is left of a list item already begins a line of its own.
      const { $from: caret } = editor.state.selection
      return isAll || (caret.depth > 1 && caret.parentOffset === 0)
    },
  }),
})

/** What the transcript and the summary share: an empty editor whose links open nothing. */
export function createRichEditor(options: RichEditorOptions): Editor {
  const editor = new Editor({
    element: options.host,
    extensions: [...options.extensions, EnterReplacesSelection],
    editable: options.editable,
    injectCSS: false,
    // Pasted text is read as Markdown once; the toolkit's looser rules would eat "2 * 3 * 4".
    enablePasteRules: false,
    editorProps: {
      attributes: options.attributes,
      // Tab leaves the editor, where the toolkit would nest a list item or add a row to a table.
      handleDOMEvents: {
        keydown: (_, { key }) => key === 'Tab',
        ...keepCaret(),
      },
      clipboardTextParser: (text, $context, _plain, view) =>
        options.readPastedText(view.state.schema, text, $context),
      ...options.clipboardProps,
    },
  })
  editor.view.dom.addEventListener('click', keepLinkShut)
  editor.view.dom.addEventListener('auxclick', keepLinkShut)
  return editor
}

/** How long a change may wait. Who types without a pause must not lose more than that to a crash. */
const SAVE_WITHIN_MS = 3000

/**
 * Saves while the user writes, as the focus leaves the editor or the page goes away, and every change
 * made after that: the browser's undo reaches back into a text that was left.
 */
export function keepSaved<Content>(editor: Editor, deps: Omit<AutosaveDeps<Content>, 'isEditing'>) {
  const autosave = createAutosave({ ...deps, isEditing: () => editor.isFocused })
  const { saveMeanwhile, commit, stop } = autosave
  let due: ReturnType<typeof setTimeout> | undefined
  const listening = new AbortController()
  const { signal } = listening

  /** A text that was emptied may be about to be written anew, in an editor that has to stay. */
  function saveText() {
    due = undefined
    if (!isNodeEmpty(editor.state.doc, { ignoreWhitespace: true })) saveMeanwhile()
  }
  editor.view.dom.addEventListener('focusout', commit, { signal })
  window.addEventListener('pagehide', commit, { signal })
  editor.on('update', () => {
    if (editor.isFocused) due ??= setTimeout(saveText, SAVE_WITHIN_MS)
    else void commit()
  })

  return {
    ...autosave,
    /** Destroys the editor, after one last commit if asked. */
    close(save: boolean) {
      listening.abort()
      clearTimeout(due)
      if (save) void commit()
      stop()
      editor.destroy()
    },
  }
}
