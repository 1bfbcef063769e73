/*
 * Translates between a row of `meetings` and the shared meeting type, in both directions. Reading
 * parses the JSON columns, turns 0/1 numbers into flags and leaves out optional fields that are
 * NULL; writing does the reverse, and also derives the lower-cased title and the project. Speakers
 * and decisions are handed in by the caller, since they live in tables of their own. The two
 * directions fill gaps differently, so a default changed on one side has to be checked against the
 * other.
 */
import { randomUUID } from 'node:crypto'
import type {
  DiarizationStatus,
  ListedMeeting,
  Meeting,
  MeetingKind,
  TranscriptStatus,
} from '@kelo/shared-types'
import { ingestNotes } from '@kelo/validation'
import { jsonParse, jsonStrings } from '../../../shared/json.ts'
import { projectOf } from '../../../shared/meetings/projects.ts'

/**
 * Columns as SQLite returns them: `tags`, `participant_ids` and `notes` hold JSON text, and flags
 * are numbers. Reads use `SELECT *`, so nothing checks at run time that this type agrees with the
 * table.
 */
export interface MeetingRow {
  id: string
  title: string
  title_lc: string | null
  date: string
  date_label: string
  grp: string
  time: string
  duration_min: number
  source: string
  project: string
  tags: string
  participant_ids: string
  notes: string
  summary_generated: number
  summary_md: string | null
  diarization_status: DiarizationStatus | null
  participant_count: number | null
  transcript_status: TranscriptStatus | null
  kind: MeetingKind | null
  is_plain_text: number | null
  folder: string | null
  last_shared_at: string | null
  last_shared_count: number | null
  started_at_utc: string | null
  calendar_event_id: string | null
  calendar_connection_id: string | null
  planned_start_utc: string | null
  planned_end_utc: string | null
  calendar_link_manual: number
  calendar_event_title: string | null
}

type Children = Pick<Meeting, 'speakers' | 'decisions'>

/** All the others, so that the compiler names one that is forgotten. The files tell of the audio. */
type RowFields = {
  /**
   * Mapping over an `Exclude` drops the optional marks of `Meeting`, so each key has to be given
   * below, with null standing for an absent value.
   */
  [Key in Exclude<keyof Meeting, keyof Children | 'segments' | 'hasAudio'>]: Meeting[Key] | null
}

/** A NULL status is that of a row older than its column, when every meeting was finished. */
export function rowToMeeting(row: MeetingRow, children: Children): ListedMeeting {
  // Flags written as `=== 1 || null` turn both 0 and NULL into null, so the field disappears
  // below. `summaryGenerated` has no such fallback and stays as false.
  const fields: RowFields = {
    id: row.id,
    title: row.title,
    date: row.date,
    dateLabel: row.date_label,
    group: row.grp,
    time: row.time,
    durationMin: row.duration_min,
    source: row.source,
    project: row.project,
    tags: jsonStrings(row.tags),
    participantIds: jsonStrings(row.participant_ids),
    notes: ingestNotes(jsonParse(row.notes), randomUUID),
    summaryGenerated: row.summary_generated === 1,
    summaryMd: row.summary_md,
    diarizationStatus: row.diarization_status ?? 'done',
    participantCount: row.participant_count,
    transcriptStatus: row.transcript_status ?? 'done',
    kind: row.kind ?? 'meeting',
    isPlainText: row.is_plain_text === 1 || null,
    startedAtUtc: row.started_at_utc,
    lastSharedAt: row.last_shared_at,
    lastSharedCount: row.last_shared_count,
    calendarEventId: row.calendar_event_id,
    calendarConnectionId: row.calendar_connection_id,
    plannedStartUtc: row.planned_start_utc,
    plannedEndUtc: row.planned_end_utc,
    calendarLinkManual: row.calendar_link_manual === 1 || null,
    calendarEventTitle: row.calendar_event_title,
  }
  // Tests for null alone, so false, 0 and '' survive. A NULL `summary_md` gives a meeting without
  // the key `summaryMd`, while an empty summary keeps it.
  const present = Object.entries(fields).filter(([, value]) => value !== null)
  // Only fields that may be absent can be null.
  return { ...(Object.fromEntries(present) as Omit<ListedMeeting, keyof Children>), ...children }
}

/** The calendar link, the share mark and the folder have their own writers. */
type LaterColumn = 'folder' | `calendar_${string}` | `planned_${string}` | `last_shared_${string}`

/**
 * A missing diarization status is stored as 'none', because NULL would read back as 'done'. An
 * ordinary meeting's kind is stored as NULL and read back as 'meeting', so SQL on `kind` must
 * allow for NULL. The title is lower-cased here because SQLite's own `lower` folds only ASCII by
 * default.
 */
export function meetingToRow(meeting: Meeting): Omit<MeetingRow, LaterColumn> {
  return {
    id: meeting.id,
    title: meeting.title,
    title_lc: meeting.title.toLowerCase(),
    date: meeting.date,
    date_label: meeting.dateLabel,
    grp: meeting.group,
    time: meeting.time,
    duration_min: meeting.durationMin,
    source: meeting.source,
    project: projectOf(meeting),
    tags: JSON.stringify(meeting.tags),
    participant_ids: JSON.stringify(meeting.participantIds),
    notes: JSON.stringify(meeting.notes),
    summary_generated: meeting.summaryGenerated ? 1 : 0,
    summary_md: meeting.summaryMd ?? null,
    diarization_status: meeting.diarizationStatus ?? 'none',
    participant_count: meeting.participantCount ?? null,
    transcript_status: meeting.transcriptStatus ?? 'done',
    kind: meeting.kind === 'note' ? 'note' : null,
    is_plain_text: meeting.isPlainText ? 1 : null,
    started_at_utc: meeting.startedAtUtc ?? null,
  }
}
