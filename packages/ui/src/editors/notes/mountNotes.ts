import type { NoteType } from '@kelo/shared-types'
import { EditorState, Selection } from '@tiptap/pm/state'
import { EditorView } from '@tiptap/pm/view'
import { keepCaret } from '../caret.ts'
import { blocksOf, describeTextbox, loadDocument } from '../document.ts'
import { cleanupTransaction, setNoteType } from './commands.ts'
import {
  attrsOf,
  docToNotes,
  isEmpty,
  type Notes,
  type NotesEditorNote,
  notesEqual,
  notesToDoc,
} from './model.ts'
import { notesPlugins } from './plugins.ts'
import { LEFT_META } from './rules.ts'
import { createNoteViews, type NoteSlots } from './views.ts'

export interface NotesOptions {
  /** A new list is shown only if it is handed in while the focus is outside the editor. */
  notes: Notes
  /** Called inside the edit itself, before any render, with the notes that are not blank. */
  onChange(notes: NotesEditorNote[]): void
  onBlur?: (() => void) | undefined
  readOnly?: boolean | undefined
  autoFocus?: boolean | undefined
  ariaLabel: string
  placeholder?: string | undefined
  /** The budget of all notes together. */
  maxTotalChars: number
  mintId(): string
  /** The clock that gives a new note its time, in seconds, at its first character. */
  stampTime?: (() => number | undefined) | undefined
}

export interface NotesEditorHandle {
  /** Puts the caret at the end of the last note. */
  focus(): void
  getNotes(): NotesEditorNote[]
}

export function mountNotes(
  host: HTMLElement,
  options: () => NotesOptions & { onDraw(slots: NoteSlots[]): void },
) {
  const mintId = () => options().mintId()
  const noteViews = createNoteViews()
  let received = options().notes
  let lastEmitted = received

  const view = new EditorView(host, {
    state: EditorState.create({
      doc: notesToDoc(received, mintId),
      plugins: notesPlugins({
        mintId,
        maxChars: () => options().maxTotalChars,
        stampTime: () => options().stampTime?.(),
      }),
    }),
    attributes: { class: 'notes-editor-doc', role: 'textbox', spellcheck: 'false' },
    editable: () => !options().readOnly,
    nodeViews: { note: noteViews.nodeView },
    handleDOMEvents: keepCaret(),
    dispatchTransaction(tr) {
      const before = view.state.doc
      view.updateState(view.state.apply(tr))
      if (view.state.doc === before) return
      draw()
      emit()
    },
  })

  const getNotes = () => (view.isDestroyed ? [] : docToNotes(view.state.doc))
  const draw = () => options().onDraw(noteViews.draw(view, options().placeholder))

  /** A chip's menu is drawn elsewhere in the page, but a choice in it is still work on the notes. */
  const isInUse = () =>
    host.contains(document.activeElement) || host.querySelector('[aria-expanded="true"]') !== null

  function emit() {
    const notes = getNotes()
    if (notesEqual(notes, lastEmitted)) return
    lastEmitted = notes
    options().onChange(notes)
  }

  function receive(notes: Notes) {
    if (notes === received) return
    received = notes
    if (isInUse()) return
    if (notesEqual(notes, lastEmitted) || notesEqual(notes, getNotes())) return
    lastEmitted = notes
    loadDocument(view, notesToDoc(notes, mintId))
    draw()
  }

  function focusAt(selection: Selection) {
    view.dispatch(view.state.tr.setSelection(selection).scrollIntoView())
    view.focus()
  }

  function focus() {
    if (!view.isDestroyed) focusAt(Selection.atEnd(view.state.doc))
  }

  function onFocusOut({ relatedTarget }: FocusEvent) {
    if (relatedTarget instanceof Node && host.contains(relatedTarget)) return
    // Switching to another program is no leaving either: it changes no active element.
    if (isInUse()) return
    view.dispatch(view.state.tr.setMeta(LEFT_META, true))
    const cleanup = cleanupTransaction(view.state, mintId)
    if (cleanup.docChanged) view.dispatch(cleanup)
    options().onBlur?.()
  }

  host.addEventListener('focusout', onFocusOut)
  draw()
  if (options().autoFocus) focus()

  return {
    handle: { focus, getNotes } satisfies NotesEditorHandle,

    setType(id: string, type: NoteType | undefined) {
      if (view.isDestroyed || !view.editable) return
      setNoteType(id, type)(view.state, view.dispatch)
      // The type of an empty note is chosen for what is typed next.
      const chosen = blocksOf(view.state.doc).find(({ node }) => attrsOf(node).id === id)
      if (chosen && isEmpty(chosen.node))
        focusAt(Selection.near(view.state.doc.resolve(chosen.pos + 1)))
    },

    update() {
      const { notes, readOnly = false, ariaLabel, placeholder } = options()
      if (readOnly === view.editable) view.setProps({})
      describeTextbox(view.dom, ariaLabel, readOnly)
      receive(notes)
      noteViews.draw(view, placeholder)
    },

    unmount() {
      host.removeEventListener('focusout', onFocusOut)
      view.destroy()
    },
  }
}
