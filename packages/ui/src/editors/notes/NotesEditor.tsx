/*
 * Mounts the notes editor into a plain div and lets React draw each note's time and chip inside it
 * through portals. Whenever the editor draws, it hands its slots to state here, and each slot
 * becomes one Widgets. A type chosen in a chip goes back through setType into the editor, whose
 * changed document then draws the slots anew.
 */
import type { NoteType } from '@kelo/shared-types'
import { memo, type ReactNode, type Ref, useCallback, useState } from 'react'
import { createPortal } from 'react-dom'
import { useMounted } from '../useMounted.ts'
import { type NotesEditorNote, toNote } from './model.ts'
import { mountNotes, type NotesEditorHandle, type NotesOptions } from './mountNotes.ts'
import type { NoteSlots } from './views.ts'

interface Renderers {
  renderTime(note: NotesEditorNote, index: number): ReactNode
  renderChip(note: NotesEditorNote, setType: (type: NoteType | undefined) => void): ReactNode
}

/**
 * React keeps `key` for itself and hands it to no component, so it is no prop here.
 */
interface WidgetsProps extends Renderers, Omit<NoteSlots, 'key'> {
  index: number
  setType(id: string, type: NoteType | undefined): void
}

const Widgets = memo(function Widgets(props: WidgetsProps) {
  const note = toNote(props.block)
  const setType = (type: NoteType | undefined) => props.setType(note.id, type)
  return (
    <>
      {createPortal(props.renderTime(note, props.index), props.time)}
      {createPortal(props.renderChip(note, setType), props.chip)}
    </>
  )
})

interface NotesEditorProps extends NotesOptions, Renderers {
  ref?: Ref<NotesEditorHandle> | undefined
}

/** The notes of one meeting as one document, which ends in an empty note to start the next in. */
export function NotesEditor({ renderTime, renderChip, ref, ...options }: NotesEditorProps) {
  const [slots, setSlots] = useState<NoteSlots[]>([])
  const { host, editor } = useMounted(mountNotes, { ...options, onDraw: setSlots }, ref)
  // Finds the editor only when called, and keeps its identity while `editor` does, so that it
  // alone never makes the memoised Widgets render again.
  const setType = useCallback<WidgetsProps['setType']>(
    (id, type) => editor.current?.setType(id, type),
    [editor],
  )

  return (
    <>
      <div ref={host} className="notes-editor" />
      {slots.map(({ key, ...slot }, index) => (
        <Widgets key={key} {...slot} {...{ index, renderTime, renderChip, setType }} />
      ))}
    </>
  )
}
