import type { SearchFragment } from '@kelo/shared-types'
import en from '../../../../locales/en/recording.json' with { type: 'json' }
import ru from '../../../../locales/ru/recording.json' with { type: 'json' }
import type { Connection } from '../../database/sqlite.ts'
import { createSearchReads, IN_SCOPE, MATCHES, NEWEST_FIRST, type Scope } from '../searchReads.ts'
import type { DateRange } from './dateRange.ts'
import type { LexicalRow } from './lexicalMatch.ts'
import type { KnownParticipant, QueryPlanContext } from './queryPlan.ts'

/** «Что нового» asks about no «Новая встреча». */
const DEFAULT_TITLES = JSON.stringify([ru, en].map((texts) => texts.titlePlaceholder.toLowerCase()))

export const TRANSCRIBED = "coalesce(m.transcript_status, 'done') = 'done'"

const HAS_SPOKEN = 'EXISTS (SELECT 1 FROM segments WHERE meeting_id = m.id AND speaker_id = s.id)'

const FRAGMENTS_OF_MEETING = `
  SELECT g.tc, coalesce(s.name, '') AS speakerName, g.text FROM segments g
  LEFT JOIN speakers s ON s.meeting_id = g.meeting_id AND s.id = g.speaker_id
  WHERE g.meeting_id = ?`

interface Card extends LexicalRow {
  /** 0 for a recording that nobody has named. */
  hasTitle: number
}

export function createAgentReads(db: Connection) {
  const knownParticipants = db.prepare<[string], KnownParticipant>(
    `SELECT DISTINCT s.name_lc AS nameLc, s.name_stem AS nameStem
     FROM meetings m JOIN speakers s ON s.meeting_id = m.id AND ${HAS_SPOKEN}
     WHERE m.project = ? AND s.name_lc IS NOT NULL ORDER BY nameLc`,
  )

  // No limit, or an old meeting that alone answers the question would be dropped unseen.
  const cards = db.prepare<[Scope & { defaultTitles: string }], Card>(
    `SELECT m.id, m.title_lc NOT IN (SELECT value FROM json_each(@defaultTitles)) AS hasTitle,
       concat_ws(char(10),
       iif(m.title_lc IN (SELECT value FROM json_each(@defaultTitles)), NULL, m.title_lc),
       (SELECT group_concat(tag_lc, char(10)) FROM meeting_tags WHERE meeting_id = m.id),
       (SELECT group_concat(s.name_lc, char(10)) FROM speakers s
        WHERE s.meeting_id = m.id AND ${HAS_SPOKEN}),
       iif(m.summary_generated = 1, m.summary_md, NULL)) AS text
     FROM meetings m WHERE ${IN_SCOPE} AND ${TRANSCRIBED} ORDER BY ${NEWEST_FIRST}, m.rowid`,
  )
  const inDateRange = db
    .prepare<[Scope & DateRange], string>(
      `SELECT m.id FROM meetings m WHERE ${IN_SCOPE} AND ${TRANSCRIBED}
         AND m.date BETWEEN @from AND @to
       ORDER BY ${NEWEST_FIRST}, m.rowid`,
    )
    .pluck()

  // Counts no further, or a common word would cost as much as the search itself.
  const isRare = db
    .prepare<[Scope & { expression: string }], number>(
      `SELECT count(*) < 20 FROM (SELECT 1 FROM ${MATCHES} LIMIT 20)`,
    )
    .pluck()

  const fragments = db.prepare<[string], SearchFragment>(`${FRAGMENTS_OF_MEETING} ORDER BY g.rowid`)
  const fragmentsById = db.prepare<[string, string], SearchFragment>(
    `${FRAGMENTS_OF_MEETING} AND g.id IN (SELECT value FROM json_each(?)) ORDER BY g.rowid`,
  )

  return {
    ...createSearchReads(db),

    buildQueryPlanContext(project: string): QueryPlanContext {
      return {
        knownParticipants: knownParticipants.all(project),
        today: new Date(),
        hasMeetingIn: (range) =>
          inDateRange.get({ project, meetingId: null, tags: null, ...range }) !== undefined,
      }
    },

    /** What says in a few words what a meeting was: its title, tags, speakers and summary. */
    cards: (scope: Scope) => cards.all({ ...scope, defaultTitles: DEFAULT_TITLES }),
    inDateRange: (range: DateRange, scope: Scope) => inDateRange.all({ ...scope, ...range }),

    isRare: (expression: string, scope: Scope) => isRare.get({ ...scope, expression }) === 1,

    fragments: (meetingId: string) => fragments.all(meetingId),
    /** In the order of the transcript, whatever the order of the ids. */
    fetchFragmentsForSegments: (meetingId: string, segmentIds: readonly string[]) =>
      fragmentsById.all(meetingId, JSON.stringify(segmentIds)),
  }
}
