import type { MeetingNote } from '@kelo/shared-types'
import type { NotesEditorNote } from '@kelo/ui'
import { normalizeNoteText } from '@kelo/validation'
import { createListeners } from '../../../../../shared/listeners.ts'

export const NOTES_SAVE_DEBOUNCE_MS = 600

interface UnsavedNotes {
  /** As the editor holds them, so that handing them back never reloads it. */
  typed: NotesEditorNote[]
  /** As they will be stored. */
  notes: MeetingNote[]
  failed: boolean
}

export type NotesSaver = ReturnType<typeof createNotesSaver>

function toStored(typed: readonly NotesEditorNote[]): MeetingNote[] {
  return typed
    .map((note) => ({ ...note, text: normalizeNoteText(note.text) }))
    .filter((note) => note.text !== '')
}

/**
 * Saves the notes of one meeting after a pause in typing, one save at a time. `save` is handed a
 * getter, so that a save which had to wait its turn carries the changes made meanwhile.
 */
export function createNotesSaver(save: (latest: () => MeetingNote[]) => Promise<void>) {
  const changes = createListeners()
  let unsaved: UnsavedNotes | null = null
  let flight: { again: boolean } | null = null
  let pause: ReturnType<typeof setTimeout> | undefined

  function publish(next: UnsavedNotes | null) {
    unsaved = next
    changes.emit()
  }

  async function send(first: UnsavedNotes) {
    const thisFlight = { again: false }
    flight = thisFlight
    let sent = first.notes
    const latest = () => unsaved ?? first
    try {
      await save(() => (sent = latest().notes))
      publish(latest().notes === sent ? null : { ...latest(), failed: false })
    } catch {
      // Logged by the meeting's queue. The list stays unsaved for the next flush.
      publish({ ...latest(), failed: true })
    }
    flight = null
    if (thisFlight.again) flush()
  }

  function flush() {
    clearTimeout(pause)
    if (flight) flight.again = true
    else if (unsaved) void send(unsaved)
  }

  return {
    subscribe: changes.add,
    /** Null once the store holds every change. */
    unsaved: () => unsaved,
    flush,

    change(typed: NotesEditorNote[]) {
      publish({ typed, notes: toStored(typed), failed: unsaved?.failed ?? false })
      clearTimeout(pause)
      pause = setTimeout(flush, NOTES_SAVE_DEBOUNCE_MS)
    },
  }
}
