/*
 * Reads meetings through statements prepared once per connection and shapes the rows into the
 * shared types. A row goes through `rowToMeeting` together with its speakers and decisions, which
 * are fetched per meeting; segments are loaded only when a single meeting is asked for. Lists and
 * project overviews also drop participants who have no turn in the transcript, whereas a single
 * meeting keeps its participant list as stored. Nothing here writes.
 */
import type {
  Decision,
  ListedMeeting,
  Meeting,
  MeetingKind,
  Segment,
  Speaker,
} from '@kelo/shared-types'
import { jsonStrings } from '../../../shared/json.ts'
import type { Connection } from '../database/sqlite.ts'
import type { ProjectIndexRow } from '../files/markdown.ts'
import { type MeetingRow, rowToMeeting } from './meetingRecord.ts'

/** What a search hit says about its meeting. */
export interface MeetingMeta {
  title: string
  date: string
  project: string
  kind: MeetingKind
}

export type MeetingTitle = Pick<Meeting, 'id' | 'title'>

export type MeetingReads = ReturnType<typeof createMeetingReads>

type SegmentRow = [id: string, speakerId: string, tc: string, text: string, ai: number]
type DecisionRow = [id: string, text: string, ai: number]
type OverviewRow = Pick<MeetingRow, 'id' | 'title' | 'date' | 'time' | 'tags' | 'participant_ids'>

/**
 * The id breaks ties between meetings of the same date and time. Without it their order would be
 * open, and the titles cut off by LIMIT could differ from the head of the full list.
 */
const NEWEST_FIRST = 'ORDER BY date DESC, time DESC, id DESC'

export function createMeetingReads(db: Connection) {
  const listAll = db.prepare<[], MeetingRow>(`SELECT * FROM meetings ${NEWEST_FIRST}`)
  const listByProject = db.prepare<[string], MeetingRow>(
    `SELECT * FROM meetings WHERE project = ? ${NEWEST_FIRST}`,
  )
  const listTitles = db.prepare<[number], MeetingTitle>(
    `SELECT id, title FROM meetings ${NEWEST_FIRST} LIMIT ?`,
  )
  const getMeeting = db.prepare<[string], MeetingRow>('SELECT * FROM meetings WHERE id = ?')
  const getMeetingMeta = db.prepare<[string], MeetingMeta>(
    "SELECT title, date, project, coalesce(kind, 'meeting') AS kind FROM meetings WHERE id = ?",
  )
  const getSpeakers = db.prepare<[string], Speaker>(
    'SELECT id, name, color, person_id AS personId FROM speakers WHERE meeting_id = ? ORDER BY rowid',
  )
  // `raw` yields arrays, so the column order here must match `SegmentRow` and the destructuring in
  // `toSegment`. Sorting by rowid gives back the order in which `setSegments` inserted the turns.
  const getSegments = db
    .prepare<[string], SegmentRow>(
      'SELECT id, speaker_id, tc, text, ai FROM segments WHERE meeting_id = ? ORDER BY rowid',
    )
    .raw()
  const getDecisions = db
    .prepare<[string], DecisionRow>(
      'SELECT id, text, ai FROM decisions WHERE meeting_id = ? ORDER BY rowid',
    )
    .raw()
  const listOverview = db.prepare<[string], OverviewRow>(
    `SELECT id, title, date, time, tags, participant_ids FROM meetings
     WHERE project = ? ${NEWEST_FIRST}`,
  )
  // The rule of `usedSpeakers`, answered from an index so that no transcript is loaded.
  const hiddenSpeakerIds = db
    .prepare<[string], string>(
      `SELECT s.id FROM speakers s JOIN meetings m ON m.id = s.meeting_id
       WHERE m.id = ? AND m.kind IS NOT 'note'
         AND EXISTS (SELECT 1 FROM segments WHERE meeting_id = m.id)
         AND NOT EXISTS (SELECT 1 FROM segments WHERE meeting_id = m.id AND speaker_id = s.id)`,
    )
    .pluck()
  const getTranscriptStatus = db
    .prepare<[string], string | null>('SELECT transcript_status FROM meetings WHERE id = ?')
    .pluck()
  // A NULL status does not match, in keeping with `isTranscribed`, which takes NULL for 'done'.
  const listUntranscribed = db
    .prepare<[], string>("SELECT id FROM meetings WHERE transcript_status = 'none'")
    .pluck()

  // With speakers a, b and c and turns by a and b alone, [a, b, c] becomes [a, b]. A note, or a
  // meeting with no segments yet, hides nobody, and an id without a speaker row stays.
  function withoutHidden(meetingId: string, participantIds: string[]): string[] {
    const hidden = hiddenSpeakerIds.all(meetingId)
    return participantIds.filter((id) => !hidden.includes(id))
  }

  // Runs two queries per row. With the one for hidden speakers, a list of 100 meetings takes 301
  // statements, so a further query here is paid for once per meeting.
  function withoutTranscript(row: MeetingRow): ListedMeeting {
    return rowToMeeting(row, {
      speakers: getSpeakers.all(row.id),
      decisions: getDecisions.all(row.id).map(toDecision),
    })
  }

  function get(id: string): Meeting | undefined {
    const row = getMeeting.get(id)
    return row && { ...withoutTranscript(row), segments: getSegments.all(id).map(toSegment) }
  }

  return {
    get,

    require(id: string): Meeting {
      const meeting = get(id)
      if (!meeting) throw new Error(`Meeting not found: ${id}`)
      return meeting
    },

    /** Every meeting, or those of one project, newest first. */
    list(project?: string): ListedMeeting[] {
      // An empty project name is falsy and therefore lists every meeting, not those whose project
      // is empty.
      return (project ? listByProject.all(project) : listAll.all()).map((row) => {
        const meeting = withoutTranscript(row)
        return { ...meeting, participantIds: withoutHidden(row.id, meeting.participantIds) }
      })
    },

    /** The head of `list`, without reading a transcript. */
    newestTitles: (count: number) => listTitles.all(count),

    meetingMeta: (id: string) => getMeetingMeta.get(id),

    /** A project's meetings without their transcripts, newest first. */
    projectOverview(project: string): ProjectIndexRow[] {
      // Both JSON columns are taken out of the rest, so that their raw text does not end up in the
      // result beside the parsed arrays.
      return listOverview.all(project).map(({ tags, participant_ids, ...fields }) => {
        const participants = withoutHidden(fields.id, jsonStrings(participant_ids))
        return { ...fields, participants, tags: jsonStrings(tags) }
      })
    },

    /** Also true for an id that names no meeting. */
    isTranscribed: (id: string) => (getTranscriptStatus.get(id) ?? 'done') === 'done',

    untranscribedIds: () => listUntranscribed.all(),
  }
}

/**
 * The flag is left out when it is not set, never given as false. `setSegments` stores 0 for a
 * false flag as for a missing one, so both read back as missing.
 */
function toSegment([id, speakerId, tc, text, ai]: SegmentRow): Segment {
  return ai === 1 ? { id, speakerId, tc, text, ai: true } : { id, speakerId, tc, text }
}

function toDecision([id, text, ai]: DecisionRow): Decision {
  return ai === 1 ? { id, text, ai: true } : { id, text }
}
