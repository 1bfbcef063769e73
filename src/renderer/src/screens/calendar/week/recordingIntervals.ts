import type { ListedMeeting } from '@kelo/shared-types'
import { MINUTE_MS } from '../../../../../shared/time.ts'
import { parseLegacyStart } from '../../../lib/meetings/meetingStart.ts'
import type { Interval } from './time.ts'

/** One of the user's own recordings or timed notes, placed in time. */
export interface RecordingInterval extends Interval {
  /** The meeting's. */
  id: string
  title: string
  project?: string
  /** The meeting is older than exact starts, and is placed by its date and its time text. */
  approximate: boolean
  notTranscribed?: true
  /** Marks a note. */
  glyph?: 'doc'
}

function legacyStartOf({ kind, date, time, durationMin }: ListedMeeting): number | null {
  return kind !== 'note' && durationMin > 0 ? parseLegacyStart(date, time) : null
}

export function recordingToInterval(meeting: ListedMeeting): RecordingInterval | null {
  const { id, title, project, kind, startedAtUtc = '', transcriptStatus = 'done' } = meeting
  const exactStart = Date.parse(startedAtUtc)
  const approximate = Number.isNaN(exactStart)
  const startMs = approximate ? legacyStartOf(meeting) : exactStart
  if (startMs === null) return null

  const minutes = Math.max(meeting.durationMin || 0, 1)
  return {
    id,
    title,
    startUtc: new Date(startMs).toISOString(),
    endUtc: new Date(startMs + minutes * MINUTE_MS).toISOString(),
    ...(project !== undefined && { project }),
    approximate,
    ...(transcriptStatus !== 'done' && { notTranscribed: true }),
    ...(kind === 'note' && { glyph: 'doc' }),
  }
}

/** The intervals that overlap the week; touching it is not enough. */
export function recordingsToIntervals(
  meetings: readonly ListedMeeting[],
  weekStart: Date,
  weekEnd: Date,
): RecordingInterval[] {
  return meetings
    .flatMap((meeting) => recordingToInterval(meeting) ?? [])
    .filter(({ startUtc, endUtc }) => new Date(startUtc) < weekEnd && new Date(endUtc) > weekStart)
}
