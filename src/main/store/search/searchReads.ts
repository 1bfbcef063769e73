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

export type SearchReads = ReturnType<typeof createSearchReads>

type FtsRow = [meetingId: string, tc: string, speakerName: string, text: string]

/** What the Search screen and the agent both read. */
export function createSearchReads(db: Connection) {
  const searchFts = db
    .prepare<[Scope & { expression: string }], FtsRow>(
      `SELECT meeting_id, tc, speaker_name, text FROM search_fts
       WHERE search_fts MATCH @expression AND project = @project
         AND (@meetingId IS NULL OR meeting_id = @meetingId)
       ORDER BY rank LIMIT ${FTS_ROW_LIMIT}`,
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
