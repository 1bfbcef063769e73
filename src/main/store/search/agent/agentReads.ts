import type { SearchFragment } from '@kelo/shared-types'
import en from '../../../../locales/en/recording.json' with { type: 'json' }
import ru from '../../../../locales/ru/recording.json' with { type: 'json' }
import type { Connection } from '../../database/sqlite.ts'
import { createSearchReads, IN_SCOPE, NEWEST_FIRST, type Scope } from '../searchReads.ts'
import { createSpellings } from '../spellings.ts'

export const TRANSCRIBED = "coalesce(m.transcript_status, 'done') = 'done'"

/** Nobody has named a recording that is called so. */
const DEFAULT_TITLES = JSON.stringify([ru, en].map((texts) => texts.titlePlaceholder.toLowerCase()))

/** What is known of a meeting beside its turns. A text is empty if there is none. */
export interface Card {
  id: string
  date: string
  title: string
  /** One on each line, as the speakers. */
  tags: string
  speakers: string
  summary: string
}

export interface Turn extends SearchFragment {
  segmentId: string
}

export function createAgentReads(db: Connection) {
  // No limit, or an old meeting that alone answers the question would be dropped unseen.
  const cards = db.prepare<[Scope & { defaultTitles: string }], Card>(
    `SELECT m.id, coalesce(m.date, '') AS date,
       iif(m.title_lc IN (SELECT value FROM json_each(@defaultTitles)), '', m.title) AS title,
       (SELECT coalesce(group_concat(tag_lc, char(10)), '') FROM meeting_tags
        WHERE meeting_id = m.id) AS tags,
       (SELECT coalesce(group_concat(s.name, char(10)), '') FROM speakers s
        WHERE s.meeting_id = m.id
          AND EXISTS (SELECT 1 FROM segments WHERE meeting_id = m.id AND speaker_id = s.id)
       ) AS speakers,
       iif(m.summary_generated = 1, coalesce(m.summary_md, ''), '') AS summary
     FROM meetings m WHERE ${IN_SCOPE} AND ${TRANSCRIBED} ORDER BY ${NEWEST_FIRST}, m.rowid`,
  )
  const turns = db.prepare<[string], Turn>(
    `SELECT g.id AS segmentId, g.tc, coalesce(s.name, '') AS speakerName, g.text FROM segments g
     LEFT JOIN speakers s ON s.meeting_id = g.meeting_id AND s.id = g.speaker_id
     WHERE g.meeting_id = ? ORDER BY g.rowid`,
  )
  // Counts no further, or a common word would cost as much as the search itself.
  const countTurns = db
    .prepare<[string], number>(
      'SELECT count(*) FROM (SELECT 1 FROM search_fts WHERE search_fts MATCH ? LIMIT 1000)',
    )
    .pluck()
  return {
    ...createSearchReads(db),
    spellingsOf: createSpellings(db),
    countTurns: (expression: string) => countTurns.get(expression) ?? 0,
    /** The newest meeting first. */
    cards: (scope: Scope) => cards.all({ ...scope, defaultTitles: DEFAULT_TITLES }),
    turns: (meetingId: string) => turns.all(meetingId),
  }
}
