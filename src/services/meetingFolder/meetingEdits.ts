import type { Meeting } from '@kelo/shared-types'
import type { CalendarLink } from '../../main/store/operations/annotations.ts'
import { timedNoteDisplay } from './noteDisplay.ts'
import type { StoreParts } from './storeParts.ts'

export type MeetingEdits = ReturnType<typeof meetingEdits>

/** Each edit returns as soon as the index has committed it; the files follow in the background. */
export function meetingEdits({ db, layout, writes, audio }: StoreParts) {
  /** For a change that shows in `meeting.md`. */
  const publish = (commit: () => Meeting) => audio.withAudio(writes.publish(commit))

  /** For a change that also shows in the project's `index.md`. */
  function publishWithIndex(commit: () => Meeting, asRaw = false): Meeting {
    return audio.withAudio(writes.publish(commit, { inIndex: true, asRaw }))
  }

  /** For a change that no file shows. */
  const keepInIndex = (commit: () => Meeting) => audio.withAudio(commit())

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
      return publishWithIndex(() => db.add(meeting), writeRaw)
    },

    /** The folder keeps the name it has. */
    renameMeeting(id: string, title: string): Meeting {
      layout.pinFolder(id)
      return publishWithIndex(() => db.renameMeeting(id, title))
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

    setParticipantCount: edit(db.setParticipantCount, keepInIndex),
    unlinkMeetingFromCalendarEvent: edit(db.unlinkMeetingFromCalendarEvent, keepInIndex),
    markShared: db.markShared,
    toggleTask: db.toggleTask,

    createSpeaker(id: string) {
      const { meeting, speaker } = db.createSpeaker(id)
      return { meeting: audio.withAudio(meeting), speaker }
    },

    linkMeetingToCalendarEvent(id: string, link: CalendarLink): Meeting {
      const commit = () => db.linkMeetingToCalendarEvent(id, link)
      const reschedules = link.applyEventTime && db.meetingMeta(id)?.kind === 'note'
      return reschedules
        ? publishWithIndex(() => syncNoteDisplayDate(commit()))
        : keepInIndex(commit)
    },

    /** A null start makes the document untimed. */
    updateNoteSchedule(id: string, startedAtUtc: string | null, durationMin: number): Meeting {
      return publishWithIndex(() =>
        syncNoteDisplayDate(db.updateNoteSchedule(id, startedAtUtc, durationMin)),
      )
    },
  }
}

function edit<Args extends unknown[]>(
  commit: (...args: Args) => Meeting,
  carryOut: (commit: () => Meeting) => Meeting,
) {
  return (...args: Args) => carryOut(() => commit(...args))
}
