import type { Meeting, SearchFragment } from '@kelo/shared-types'
import type { Connection } from '../database/sqlite.ts'

const FTS_ROW_LIMIT = 100

/** Where a search looks: in one project, and in one of its meetings when that is pinned. */
export interface Scope {
  project: string
  meetingId: string | null
}

/** The SQL condition that the meeting `m` lies in the `Scope` given as named parameters. */
export const IN_SCOPE = '(m.project = @project AND (@meetingId IS NULL OR m.id = @meetingId))'

export type TaggedMeeting = Required<Pick<Meeting, 'id' | 'title' | 'project' | 'date' | 'time'>>

export interface SegmentMatches {
  /** The meeting of each matching segment, best segment first. */
  ids: string[]
  /** One meeting's matching segments, best first. */
  fragmentsOf(meetingId: string): SearchFragment[]
}

type FtsRow = [meetingId: string, tc: string, speakerName: string, text: string]

/** What the Search screen and the agent both read. */
export function createSearchReads(db: Connection) {
  // The scope is tested on the narrow `search_rows`, before a match is scored. Testing the FTS
  // table's own columns would load the text of every match in every other project.
  const searchFts = db
    .prepare<[Scope & { expression: string }], FtsRow>(
      `SELECT f.meeting_id, f.tc, f.speaker_name, f.text FROM (
         SELECT r.fts_rowid, bm25(search_fts) AS score
         FROM search_fts CROSS JOIN search_rows r ON r.fts_rowid = search_fts.rowid
         WHERE search_fts MATCH @expression
           AND +r.meeting_id IN (SELECT m.id FROM meetings m WHERE ${IN_SCOPE})
         ORDER BY score, r.fts_rowid LIMIT ${FTS_ROW_LIMIT}
       ) best CROSS JOIN search_fts f ON f.rowid = best.fts_rowid
       ORDER BY best.score, best.fts_rowid`,
    )
    .raw()
  const tagExactMeetings = db.prepare<[Scope & { tag: string }], TaggedMeeting>(
    `SELECT m.id, m.title, m.project, m.date, m.time
     FROM meeting_tags t JOIN meetings m ON m.id = t.meeting_id
     WHERE t.tag_lc = @tag AND ${IN_SCOPE} ORDER BY t.rowid`,
  )

  return {
    /** An empty expression matches nothing. */
    matchSegments(expression: string, scope: Scope): SegmentMatches {
      const rows = expression ? searchFts.all({ ...scope, expression }) : []
      const byMeeting = Map.groupBy(rows, ([meetingId]) => meetingId)
      return {
        ids: rows.map(([meetingId]) => meetingId),
        fragmentsOf: (meetingId) => (byMeeting.get(meetingId) ?? []).map(toFragment),
      }
    },

    /** The meetings that carry any of the lower-cased tags, each once, in the order of the tags. */
    taggedMeetings(tags: readonly string[], scope: Scope): TaggedMeeting[] {
      const rows = tags.flatMap((tag) => tagExactMeetings.all({ ...scope, tag }))
      return [...new Map(rows.map((row) => [row.id, row])).values()]
    },
  }
}

function toFragment([, tc, speakerName, text]: FtsRow): SearchFragment {
  return { tc, speakerName, text }
}
