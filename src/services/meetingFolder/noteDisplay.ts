import {
  dateGroup,
  formatDate,
  formatDateLabel,
  formatTime,
} from '../../shared/meetings/meetingDate.ts'

/** The date fields of a document that is scheduled at `start`, shaped like a recording's. */
export function timedNoteDisplay(start: Date, durationMin: number) {
  return {
    date: formatDate(start),
    dateLabel: formatDateLabel(start),
    group: dateGroup(start),
    time: formatTime(start, durationMin),
  }
}
