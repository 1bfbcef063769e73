import type { Meeting, MeetingNote } from '@kelo/shared-types'
import type { CalendarOccurrence } from '@kelo/validation'
import { MINUTE_MS } from '../../../shared/time.ts'
import type { Tables } from '../tables/tables.ts'

/** What a meeting keeps of its event. */
export type LinkedEvent = Pick<
  CalendarOccurrence,
  'connectionId' | 'eventId' | 'title' | 'startUtc' | 'endUtc'
>

export interface CalendarLink extends LinkedEvent {
  /** Whether the user chose the event. An automatic match never replaces such a link. */
  manual: boolean
  /** Makes the event's time a document's schedule. A recording keeps its own time. */
  applyEventTime?: boolean
}

type DisplayDate = Pick<Meeting, 'date' | 'dateLabel' | 'group' | 'time'>

/** What is attached to a meeting later on: notes, a calendar link, a schedule, the share mark. */
export function annotationOperations({ db, meetings, change }: Tables) {
  const updateNotes = db.prepare('UPDATE meetings SET notes = ? WHERE id = ?')
  const updateLink = db.prepare(
    `UPDATE meetings SET
       calendar_event_id = @eventId, calendar_connection_id = @connectionId,
       planned_start_utc = @startUtc, planned_end_utc = @endUtc,
       calendar_event_title = @title, calendar_link_manual = @manual
     WHERE id = @id AND (@manual = 1 OR calendar_link_manual = 0)`,
  )
  const clearLink = db.prepare(
    `UPDATE meetings SET
       calendar_event_id = NULL, calendar_connection_id = NULL, planned_start_utc = NULL,
       planned_end_utc = NULL, calendar_event_title = NULL, calendar_link_manual = 0
     WHERE id = ?`,
  )
  const updateSchedule = db.prepare(
    "UPDATE meetings SET started_at_utc = ?, duration_min = ? WHERE id = ? AND kind = 'note'",
  )
  const updateDisplayDate = db.prepare(
    'UPDATE meetings SET date = ?, date_label = ?, grp = ?, time = ? WHERE id = ?',
  )
  const updateShareMark = db.prepare(
    'UPDATE meetings SET last_shared_at = ?, last_shared_count = ? WHERE id = ?',
  )

  return {
    saveNotes(id: string, notes: readonly MeetingNote[]): Meeting {
      if (meetings.meetingMeta(id)?.kind === 'note') {
        throw new Error(`saveNotes: meeting ${id} is a document and cannot carry notes`)
      }
      return change(id, () => updateNotes.run(JSON.stringify(notes), id))
    },

    /** The caller checks that the event exists and that no other meeting holds it. */
    linkMeetingToCalendarEvent(id: string, link: CalendarLink): Meeting {
      return change(id, () => {
        const linked = updateLink.run({ ...link, id, manual: link.manual ? 1 : 0 }).changes > 0
        if (linked && link.applyEventTime) {
          updateSchedule.run(link.startUtc, eventMinutes(link), id)
        }
      })
    },

    unlinkMeetingFromCalendarEvent: (id: string) => change(id, () => clearLink.run(id)),

    /** A null start makes the document untimed. */
    updateNoteSchedule(id: string, startedAtUtc: string | null, durationMin: number): Meeting {
      if (meetings.meetingMeta(id)?.kind === 'meeting') {
        throw new Error(`Meeting ${id} is not a note`)
      }
      return change(id, () => updateSchedule.run(startedAtUtc, durationMin, id))
    },

    setDisplayDate(id: string, { date, dateLabel, group, time }: DisplayDate): Meeting {
      return change(id, () => updateDisplayDate.run(date, dateLabel, group, time, id))
    },

    markShared(id: string, atIso: string, recipientCount: number): void {
      updateShareMark.run(atIso, recipientCount, id)
    },
  }
}

/** At least 1, also when the event's times cannot be read. */
function eventMinutes({ startUtc, endUtc }: LinkedEvent): number {
  const minutes = Math.round((Date.parse(endUtc) - Date.parse(startUtc)) / MINUTE_MS)
  return Math.max(minutes || 0, 1)
}
