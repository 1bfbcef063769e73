import type { Meeting } from '@kelo/shared-types'
import type { CalendarLink } from '../../main/store/operations/annotations.ts'
import { projectOf } from '../../shared/meetings/projects.ts'
import { timedNoteDisplay } from './noteDisplay.ts'
import type { StoreParts } from './storeParts.ts'

export type MeetingEdits = ReturnType<typeof meetingEdits>

/** Each edit returns as soon as the index has committed it; the files follow in the background. */
export function meetingEdits({ db, layout, writes, audio }: StoreParts) {
  /** For a change that shows in `meeting.md`. */
  function publish(meeting: Meeting, options?: { writeRaw: boolean }): Meeting {
    writes.enqueueMeetingWrite(meeting, options)
    return audio.withAudio(meeting)
  }

  /** For a change that also shows in the project's `index.md`. */
  function publishWithIndex(meeting: Meeting, options?: { writeRaw: boolean }): Meeting {
    void writes.enqueueIndexWrite(projectOf(meeting))
    return publish(meeting, options)
  }

  /** A document's date and time follow its schedule. Without one it keeps its day. */
  function syncNoteDisplayDate(note: Meeting): Meeting {
    const start = new Date(note.startedAtUtc ?? Number.NaN)
    const display = Number.isNaN(start.getTime())
      ? { ...note, time: '' }
      : timedNoteDisplay(start, note.durationMin)
    layout.pinFolder(note.id)
    return db.setDisplayDate(note.id, display)
  }

  return {
    /** Leave the raw transcript out for a meeting that has not been transcribed yet. */
    add(meeting: Meeting, { writeRaw = true } = {}): Meeting {
      return publishWithIndex(db.add(meeting), { writeRaw })
    },

    /** The folder keeps the name it has. */
    renameMeeting(id: string, title: string): Meeting {
      layout.pinFolder(id)
      return publishWithIndex(db.renameMeeting(id, title))
    },

    setTags: edit(db.setTags, publishWithIndex),

    renameSpeaker: edit(db.renameSpeaker, publish),
    mergeSpeakers: edit(db.mergeSpeakers, publish),
    editSegment: edit(db.editSegment, publish),
    saveTranscript: edit(db.saveTranscript, publish),
    saveNotes: edit(db.saveNotes, publish),
    setSummary: edit(db.generateSummary, publish),
    setDiarizationStatus: edit(db.setDiarizationStatus, publish),
    setTranscriptStatus: edit(db.setTranscriptStatus, publish),

    // No file shows what these change.
    setParticipantCount: edit(db.setParticipantCount, audio.withAudio),
    unlinkMeetingFromCalendarEvent: edit(db.unlinkMeetingFromCalendarEvent, audio.withAudio),
    markShared: db.markShared,
    toggleTask: db.toggleTask,

    createSpeaker(id: string) {
      const { meeting, speaker } = db.createSpeaker(id)
      return { meeting: audio.withAudio(meeting), speaker }
    },

    linkMeetingToCalendarEvent(id: string, link: CalendarLink): Meeting {
      const meeting = db.linkMeetingToCalendarEvent(id, link)
      const rescheduled = meeting.kind === 'note' && link.applyEventTime
      return rescheduled ? publishWithIndex(syncNoteDisplayDate(meeting)) : audio.withAudio(meeting)
    },

    /** A null start makes the document untimed. */
    updateNoteSchedule(id: string, startedAtUtc: string | null, durationMin: number): Meeting {
      const note = db.updateNoteSchedule(id, startedAtUtc, durationMin)
      return publishWithIndex(syncNoteDisplayDate(note))
    },
  }
}

function edit<Args extends unknown[]>(
  commit: (...args: Args) => Meeting,
  finish: (meeting: Meeting) => Meeting,
) {
  return (...args: Args) => finish(commit(...args))
}
