import type { SearchFragment } from '@kelo/shared-types'
import type { Connection } from '../database/sqlite.ts'

export const FTS_ROW_LIMIT = 100
/** Fewer meetings than that leave room for others in an answer. */
const ENOUGH_MEETINGS = 20

/** Where a search looks: in one project, and only in the meetings that were chosen there. */
export interface Scope {
  project: string
  /** The pinned meeting. */
  meetingId: string | null
  /** The selected tags, lower-cased, as a JSON list. A meeting needs any one of them. */
  tags: string | null
}

/** The SQL condition that the meeting `m` lies in the `Scope` given as named parameters. */
export const IN_SCOPE = `(m.project = @project AND (@meetingId IS NULL OR m.id = @meetingId)
  AND (@tags IS NULL OR m.id IN (
    SELECT meeting_id FROM meeting_tags WHERE tag_lc IN (SELECT value FROM json_each(@tags)))))`

/** The order of equal matches `m`, so that what a limit cuts off is the oldest of them. */
export const NEWEST_FIRST = 'm.date DESC, m.time DESC'

/**
 * Whether a match can lie within the `Scope`, told by its row alone where that holds little of the
 * library. Or each of hundreds of projects would look up the meetings of all the others' matches.
 */
const MAY_BE_IN_SCOPE = `(
  (SELECT count(*) FROM meetings m WHERE ${IN_SCOPE}) > (SELECT count(*) / 50 FROM meetings)
  OR +search_fts.rowid IN (SELECT fts_rowid FROM search_rows
    WHERE meeting_id IN (SELECT m.id FROM meetings m WHERE ${IN_SCOPE})))`

/**
 * The source of what matches `@expression` within the `Scope`. That is tested on the narrow
 * `search_rows`, before a match is scored: the FTS table's own columns would load the text of every
 * match in every other project.
 */
const MATCHES = `
  search_fts CROSS JOIN search_rows r ON r.fts_rowid = search_fts.rowid
  CROSS JOIN meetings m ON m.id = r.meeting_id
  WHERE search_fts MATCH @expression AND ${MAY_BE_IN_SCOPE} AND ${IN_SCOPE}`

export interface MatchedTurn extends SearchFragment {
  meetingId: string
}

const TURN = 'f.meeting_id AS meetingId, f.tc, f.speaker_name AS speakerName, f.text'

/** What the Search screen and the agent both read. */
export function createSearchReads(db: Connection) {
  const searchFts = db.prepare<[Scope & { expression: string }], MatchedTurn>(
    `SELECT ${TURN} FROM (
       SELECT r.fts_rowid, bm25(search_fts) AS score, m.date, m.time
       FROM ${MATCHES}
       ORDER BY score, ${NEWEST_FIRST}, r.fts_rowid LIMIT ${FTS_ROW_LIMIT}
     ) m CROSS JOIN search_fts f ON f.rowid = m.fts_rowid
     ORDER BY m.score, ${NEWEST_FIRST}, m.fts_rowid`,
  )

  // SQLite scores no match inside a group, and gives the other columns of the row that has the minimum.
  const bestOfOthers = db.prepare<[Scope & { expression: string; found: string }], MatchedTurn>(
    `WITH matches AS MATERIALIZED (
       SELECT r.fts_rowid, r.meeting_id, bm25(search_fts) AS score, m.date, m.time
       FROM ${MATCHES}
         AND m.id NOT IN (SELECT value FROM json_each(@found))
     )
     SELECT ${TURN} FROM (
       SELECT fts_rowid, min(score) AS score, date, time FROM matches GROUP BY meeting_id
       ORDER BY score, date DESC, time DESC LIMIT ${ENOUGH_MEETINGS}
     ) m CROSS JOIN search_fts f ON f.rowid = m.fts_rowid
     ORDER BY m.score, ${NEWEST_FIRST}`,
  )

  function matchingRows(expression: string, scope: Scope): MatchedTurn[] {
    const rows = searchFts.all({ ...scope, expression })
    const found = [...new Set(rows.map(({ meetingId }) => meetingId))]
    if (rows.length < FTS_ROW_LIMIT || found.length >= ENOUGH_MEETINGS || scope.meetingId) {
      return rows
    }
    // A workshop in which the word fell all the time must not hide the other meetings.
    return [...rows, ...bestOfOthers.all({ ...scope, expression, found: JSON.stringify(found) })]
  }

  return {
    /** The best first. An empty expression matches nothing. */
    matchSegments: (expression: string, scope: Scope): MatchedTurn[] =>
      expression ? matchingRows(expression, scope) : [],
  }
}

export function fragmentsIn(meetingId: string, turns: readonly MatchedTurn[]): SearchFragment[] {
  const own = turns.filter((turn) => turn.meetingId === meetingId)
  return own.map(({ tc, speakerName, text }) => ({ tc, speakerName, text }))
}
