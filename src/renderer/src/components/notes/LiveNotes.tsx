/*
 * Shows the recording's notes in an editor, with a hint while there are none and the character
 * budget below. Edits go through `setRecordingNotes` into the recording state, and
 * `useRecordingNotes` brings them back as the editor's `notes`. The scroll container's ref belongs
 * to the caller, which can therefore read and set its offset too.
 */
import { NotesEditor, type NotesEditorHandle } from '@kelo/ui'
import { NOTES_MAX_TOTAL_CHARS, notesCharCount } from '@kelo/validation'
import { type ComponentProps, type MouseEvent, type RefObject, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { getElapsedSec } from '../../audio/recordingClock.ts'
import {
  lineBreakUsesMeta,
  setRecordingNotes,
  useRecordingNotes,
} from '../../state/recording/recordingNotes.ts'
import { NotesBudget } from './NotesBudget.tsx'
import { NoteTime } from './NoteTime.tsx'
import { NoteTypeChip } from './NoteTypeChip.tsx'

/**
 * Kept outside the component so that the callbacks have the same identity on every render.
 */
const EDITOR_SETTINGS = {
  onChange: setRecordingNotes,
  stampTime: getElapsedSec,
  maxTotalChars: NOTES_MAX_TOTAL_CHARS,
  mintId: () => crypto.randomUUID(),
  renderTime: ({ atSec }) => <NoteTime atSec={atSec} />,
  renderChip: ({ type, atSec }, setType) => (
    <NoteTypeChip {...{ type, atSec }} onChange={setType} />
  ),
} satisfies Partial<ComponentProps<typeof NotesEditor>>

/** Not on the text, a chip, a chip's menu or the scroll bar. */
function isOnBlankSpace({ target, currentTarget: list, clientX }: MouseEvent): boolean {
  // React also passes on presses from portals, whose elements are not inside the list in the DOM.
  if (!(target instanceof HTMLElement) || !list.contains(target)) return false
  // `clientWidth` leaves out the scroll bar: with the left edge at 100 and a client width of 300,
  // a press at 400 or beyond is on the bar.
  if (clientX >= list.getBoundingClientRect().left + list.clientWidth) return false
  return !target.isContentEditable && !target.closest('button')
}

/** The notes of the running recording. Nothing outside this component redraws on a keystroke. */
export function LiveNotes({ list }: { list: RefObject<HTMLDivElement | null> }) {
  const { t } = useTranslation('recording')
  const notes = useRecordingNotes()
  const editor = useRef<NotesEditorHandle>(null)

  // The id changes when another note becomes the last one, not while its text is edited, so typing
  // does not pull the list to its end.
  const lastId = notes.at(-1)?.id
  useEffect(() => {
    if (list.current && lastId) list.current.scrollTop = list.current.scrollHeight
  }, [list, lastId])

  function focusEditor(press: MouseEvent) {
    if (!isOnBlankSpace(press)) return
    // The default action of the press would take the focus away from the editor.
    press.preventDefault()
    requestAnimationFrame(() => editor.current?.focus())
  }

  return (
    <>
      {notes.length === 0 && <p className="rec-notes-hint">{t('notesEmptyHint')}</p>}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only widens the editor's target for the mouse */}
      <div ref={list} className="rec-notes-list" onMouseDown={focusEditor}>
        <NotesEditor
          {...EDITOR_SETTINGS}
          ref={editor}
          notes={notes}
          ariaLabel={t('notesTitle')}
          placeholder={t(lineBreakUsesMeta() ? 'notesPlaceholderMac' : 'notesPlaceholderWin')}
        />
      </div>
      <NotesBudget counterKey="recording:notesCounter" used={notesCharCount(notes)} />
    </>
  )
}
