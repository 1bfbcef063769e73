/*
 * Gives the notes tab its list and reports what one visit changed. The list comes from the
 * meeting's saver while that holds unsaved edits, and from the meeting itself otherwise. An edit
 * goes to the saver, whose change notice renders the hook again.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { diffNotes, type NotesEditorNote } from '@kelo/ui'
import { sortNotes } from '@kelo/validation'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useAppActions } from '../../../state/useApp.ts'
import { createNotesSaver, type NotesSaver } from './notesSaver.ts'

// A saver outlives the tab, so that a later visit finds what an earlier one could not save.
const savers = new Map<string, NotesSaver>()

function useNotesSaver(meetingId: string): NotesSaver {
  const { saveNotes } = useAppActions()
  const saver = savers.get(meetingId) ?? createNotesSaver((notes) => saveNotes(meetingId, notes))
  savers.set(meetingId, saver)

  // Flushing on entry retries what an earlier visit left unsaved; flushing on pagehide and on
  // leaving sends edits without waiting out the 600 ms pause.
  useEffect(() => {
    saver.flush()
    window.addEventListener('pagehide', saver.flush)
    return () => {
      window.removeEventListener('pagehide', saver.flush)
      saver.flush()
    }
  }, [saver])

  return saver
}

/** The notes of one visit of the tab: the user's own list while any of it is unsaved. */
export function useNotesVisit(meeting: ListedMeeting) {
  const { track } = useAppActions()
  const saver = useNotesSaver(meeting.id)
  const unsaved = useSyncExternalStore(saver.subscribe, saver.unsaved)
  const notes = sortNotes(unsaved?.notes ?? meeting.notes)

  const [openedWith] = useState(notes)
  // A ref lets the cleanup compare with the latest edit instead of the list its closure began
  // with, and keeps the opening from being counted again if the effect reruns.
  const visit = useRef({ reported: false, latest: openedWith })
  useEffect(() => {
    if (!visit.current.reported) track('notes_tab_opened', { has_notes: openedWith.length > 0 })
    visit.current.reported = true
    return () => {
      const edits = diffNotes(openedWith, visit.current.latest)
      if (Object.values(edits).includes(true)) track('notes_edited', edits)
    }
  }, [openedWith, track])

  return {
    notes,
    inEditor: unsaved?.typed ?? notes,
    failed: unsaved?.failed ?? false,
    flush: saver.flush,
    change(typed: NotesEditorNote[]) {
      saver.change(typed)
      // The saver publishes before change() returns, so this already reads the normalized list,
      // without the notes left empty.
      visit.current.latest = saver.unsaved()?.notes ?? []
    },
  }
}
