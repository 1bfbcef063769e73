// The notes of the running recording. They are written inside each keystroke and kept outside every
// view, so a stop from anywhere, at any moment, finds all of them.

import type { MeetingNote } from '@kelo/shared-types'
import { cutText, NOTES_MAX_TOTAL_CHARS, normalizeNoteText } from '@kelo/validation'
import { useSyncExternalStore } from 'react'
import { createListeners } from '../../../../shared/listeners.ts'
import { getElapsedSec } from '../../audio/recordingClock.ts'
import { hostPlatform } from '../../lib/browser/platform.ts'

const NO_NOTES: readonly MeetingNote[] = []

const listeners = createListeners()
let liveNotes = NO_NOTES

const getRecordingNotes = () => liveNotes
const hasRecordingNotes = () => liveNotes.some(({ text }) => normalizeNoteText(text) !== '')

/** Takes the editor's list as it is, with the texts as typed. */
export function setRecordingNotes(notes: readonly MeetingNote[]): void {
  if (notes === liveNotes) return
  liveNotes = notes
  listeners.emit()
}

export function resetRecordingNotes(): void {
  setRecordingNotes(NO_NOTES)
}

/**
 * Empties the store, and gives the notes as they are saved. A stop in the middle of an input
 * method's composition finds a note that has no time yet, or that is over the budget.
 */
export function takeAllForStop(): MeetingNote[] {
  const taken: MeetingNote[] = []
  let room = NOTES_MAX_TOTAL_CHARS
  for (const note of liveNotes) {
    const text = cutText(normalizeNoteText(note.text), room).trimEnd()
    if (text) taken.push({ ...note, text, atSec: note.atSec ?? getElapsedSec() })
    room -= text.length
  }
  resetRecordingNotes()
  return taken
}

export function useRecordingNotes(): readonly MeetingNote[] {
  return useSyncExternalStore(listeners.add, getRecordingNotes)
}

/** Redraws only when the answer changes. */
export function useHasRecordingNotes(): boolean {
  return useSyncExternalStore(listeners.add, hasRecordingNotes)
}

/** Whether a line break inside a note is ⌘Enter, and not Ctrl+Enter. */
export function lineBreakUsesMeta(): boolean {
  return hostPlatform() === 'darwin'
}
