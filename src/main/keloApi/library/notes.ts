/*
 * Adds documents as notes and ties them to calendar events. A request passes the check of its
 * picked event, then the file checks, then the store, and is linked last, since a link needs the
 * id of the stored note. Without a picked event, the note's own time may find one.
 */
import fs from 'node:fs'
import type { Meeting } from '@kelo/shared-types'
import type { AddNoteRequest } from '@kelo/validation'
import {
  NOTE_MAX_BYTES,
  NoteEncodingError,
  NoteTooLargeError,
} from '../../../services/meetingFolder/noteImport/noteContent.ts'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { MINUTE_MS } from '../../../shared/time.ts'
import type { Translator } from '../../texts/translator.ts'
import type { Members } from '../members.ts'
import type { CalendarLinks } from './calendarLinks.ts'

const NOTE_EXTENSION = /\.(md|txt)$/i

interface NoteDeps {
  store: Pick<RealMeetingStore, 'addNote' | 'saveNotes' | 'currentProject'>
  calendarLinks: CalendarLinks
  t: Translator['t']
}

export function noteMembers({ store, calendarLinks, t }: NoteDeps) {
  async function importDocument({ path, ...fields }: AddNoteRequest): Promise<Meeting> {
    // Tested before the disk is touched, and without regard to case, so PLAN.MD passes.
    if (!NOTE_EXTENSION.test(path)) throw new Error(t('noteExtensionError'))
    try {
      // The store checks the size too, but by then the whole file is in memory.
      const { size } = await fs.promises.stat(path)
      if (size > NOTE_MAX_BYTES) throw new NoteTooLargeError(size)
      const isPlainText = /\.txt$/i.test(path)
      const buffer = await fs.promises.readFile(path)
      const project = store.currentProject(fields.project)
      // Returned without await, so the catch below sees what the store throws during the call, not
      // a later rejection.
      return store.addNote({ ...fields, project, isPlainText, buffer })
    } catch (error) {
      // Covers both size checks, the one above and the store's. Errors of other kinds go on
      // unchanged.
      if (error instanceof NoteTooLargeError) throw new Error(t('noteTooLargeError'))
      if (error instanceof NoteEncodingError) throw new Error(t('noteEncodingError'))
      throw error
    }
  }

  return {
    async addNote(request) {
      const event = calendarLinks.resolveLinkEvent(request.linkEventRef)
      const note = await importDocument(request)
      // A picked event settles the link, so the note's own time is not looked at.
      if (event) return calendarLinks.writeManualLink(note.id, event)

      const { startedAtMs, durationMin, undated } = request
      // Compared with undefined, so a zero still counts as given. An undated note is never matched
      // by time.
      if (startedAtMs === undefined || durationMin === undefined || undated) return note
      const endMs = startedAtMs + durationMin * MINUTE_MS
      // A start at 9:30 with 45 minutes gives an end at 10:15. With no link made, the note is
      // returned as it was stored.
      return calendarLinks.autoLinkByOverlap(note.id, startedAtMs, endMs) ?? note
    },

    saveNotes: async ({ meetingId, notes }) => store.saveNotes(meetingId, notes),
  } satisfies Members
}
