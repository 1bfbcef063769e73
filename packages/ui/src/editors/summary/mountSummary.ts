import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { SaveResult } from '../autosave.ts'
import { describeTextbox, loadDocument } from '../document.ts'
import { createRichEditor, keepSaved } from '../richEditor.ts'
import { clipboardProps, readPastedText } from './clipboard.ts'
import { summaryExtensions } from './extensions.ts'
import { readMarkdown } from './readMarkdown.ts'
import { writeMarkdown } from './writeMarkdown.ts'

export interface SummaryOptions {
  /** The stored Markdown. A new value is shown as soon as no edit would be lost by that. */
  value: string
  /** An edit that an earlier editor could not save. Read once, shown, and sent at the next blur. */
  draft?: string | undefined
  ariaLabel?: string | undefined
  onBlurCommit?: ((markdown: string) => SaveResult) | undefined
  /** Asked as the editor goes away. False drops an unsaved edit whose text has been replaced. */
  shouldCommitOnUnmount?: (() => boolean) | undefined
  /** Called after Escape has brought back the text as it was when the caret came in. */
  onEscape?: (() => void) | undefined
}

function createEditor(host: HTMLElement, editable: boolean): Editor {
  const attributes = { role: editable ? 'textbox' : 'none' }
  return createRichEditor({
    host,
    extensions: summaryExtensions,
    editable,
    attributes,
    readPastedText,
    clipboardProps,
  })
}

function show(editor: Editor, markdown: string) {
  loadDocument(editor.view, readMarkdown(editor.schema, markdown))
}

/** Brings a text back by an edit, which can be undone. */
function restore({ schema, state, view }: Editor, markdown: string) {
  const { doc, tr } = state
  const before = readMarkdown(schema, markdown)
  if (doc.eq(before)) return
  view.dispatch(closeHistory(tr.replaceWith(0, doc.content.size, before.content)))
}

export function mountSummaryViewer(host: HTMLElement, options: () => SummaryOptions) {
  const editor = createEditor(host, false)
  let shown: string | undefined

  return {
    update() {
      if (options().value === shown) return
      shown = options().value
      show(editor, shown)
    },
    unmount: () => editor.destroy(),
  }
}

export function mountSummaryEditor(host: HTMLElement, options: () => SummaryOptions) {
  const editor = createEditor(host, true)
  const { view } = editor
  const autosave = keepSaved<string>(editor, {
    stored: options().value,
    draft: options().draft,
    show: (markdown) => show(editor, markdown),
    read: () => writeMarkdown(view.state.doc),
    equal: Object.is,
    save: (markdown) => options().onBlurCommit?.(markdown),
  })

  view.dom.addEventListener('keydown', (event) => {
    // During a composition Escape belongs to the input method.
    if (event.key !== 'Escape' || event.isComposing) return
    autosave.revert((before) => restore(editor, before))
    options().onEscape?.()
    view.dom.blur()
  })

  // The toolkit takes the focus into the text, where the next press of Space would write one.
  view.dom.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLElement) || target !== document.activeElement) return
    requestAnimationFrame(() => target.focus())
  })

  return {
    update() {
      describeTextbox(view.dom, options().ariaLabel, false)
      autosave.receive(options().value)
    },
    unmount: () => autosave.close(options().shouldCommitOnUnmount?.() ?? true),
  }
}
