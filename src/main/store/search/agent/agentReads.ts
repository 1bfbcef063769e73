import type { SearchFragment } from '@kelo/shared-types'
import en from '../../../../locales/en/recording.json' with { type: 'json' }
import ru from '../../../../locales/ru/recording.json' with { type: 'json' }
import type { Connection } from '../../database/sqlite.ts'
import { createSearchReads, IN_SCOPE, MATCHES, NEWEST_FIRST, type Scope } from '../searchReads.ts'
import { stemFirstName } from '../text/tokenize.ts'
import type { DateRange } from './dateRange.ts'
import type { LexicalRow } from './lexicalMatch.ts'
import type { QueryPlanContext } from './queryPlan.ts'

const DEFAULT_TITLES = new Set([ru, en].map((texts) => texts.titlePlaceholder.toLowerCase()))

export const TRANSCRIBED = "coalesce(m.transcript_status, 'done') = 'done'"

/** Each meeting `m` with those of its speakers `s` who own a segment. */
const MEETINGS_WITH_VOICES = `
  meetings m JOIN speakers s ON s.meeting_id = m.id
    AND EXISTS (SELECT 1 FROM segments WHERE meeting_id = m.id AND speaker_id = s.id)`

/** In how many turns a word occurs that says little about which meeting is meant. */
const COMMON_FROM = 20

const FRAGMENTS_OF_MEETING = `
  SELECT g.tc, coalesce(s.name, '') AS speakerName, g.text FROM segments g
  LEFT JOIN speakers s ON s.meeting_id = g.meeting_id AND s.id = g.speaker_id
  WHERE g.meeting_id = ?`

export function createAgentReads(db: Connection) {
  const knownTags = db
    .prepare<[string], string>(
      `SELECT DISTINCT t.tag_lc FROM meeting_tags t JOIN meetings m ON m.id = t.meeting_id
       WHERE m.project = ?`,
    )
    .pluck()
  const knownNames = db.prepare<[string], { nameLc: string; nameStem: string | null }>(
    `SELECT DISTINCT s.name_lc AS nameLc, s.name_stem AS nameStem FROM ${MEETINGS_WITH_VOICES}
     WHERE m.project = ? AND s.name_lc IS NOT NULL ORDER BY nameLc`,
  )

  // No limit, or an old meeting that alone answers the question would be dropped unseen.
  const titles = db.prepare<[Scope], LexicalRow>(
    `SELECT m.id, coalesce(m.title_lc, '') AS text FROM meetings m
     WHERE ${IN_SCOPE} AND ${TRANSCRIBED} ORDER BY ${NEWEST_FIRST}, m.rowid`,
  )
  const tags = db.prepare<[Scope], LexicalRow>(
    `SELECT m.id, t.tag_lc AS text FROM meeting_tags t JOIN meetings m ON m.id = t.meeting_id
     WHERE ${IN_SCOPE} AND ${TRANSCRIBED} ORDER BY ${NEWEST_FIRST}, t.rowid`,
  )
  const summaries = db.prepare<[Scope], LexicalRow>(
    `SELECT m.id, coalesce(m.summary_md, '') AS text FROM meetings m
     WHERE ${IN_SCOPE} AND m.summary_generated = 1 ORDER BY ${NEWEST_FIRST}, m.rowid`,
  )
  const newestFirst = db.prepare<[Scope], { id: string; date: string }>(
    `SELECT m.id, m.date FROM meetings m WHERE ${IN_SCOPE} AND ${TRANSCRIBED}
     ORDER BY ${NEWEST_FIRST}, m.id DESC`,
  )

  const withTags = db
    .prepare<[Scope & { names: string }], string>(
      `SELECT DISTINCT m.id FROM meeting_tags t JOIN meetings m ON m.id = t.meeting_id
       WHERE ${IN_SCOPE} AND t.tag_lc IN (SELECT value FROM json_each(@names))
       ORDER BY ${NEWEST_FIRST}, m.rowid`,
    )
    .pluck()
  const withParticipants = db
    .prepare<[Scope & { names: string }], string>(
      `SELECT DISTINCT m.id FROM ${MEETINGS_WITH_VOICES}
       WHERE ${IN_SCOPE} AND s.name_lc IN (SELECT value FROM json_each(@names))
       ORDER BY ${NEWEST_FIRST}, m.rowid`,
    )
    .pluck()
  const inDateRange = db
    .prepare<[Scope & DateRange], string>(
      `SELECT m.id FROM meetings m WHERE ${IN_SCOPE} AND m.date BETWEEN @from AND @to
       ORDER BY ${NEWEST_FIRST}, m.rowid`,
    )
    .pluck()

  const countUpToCommon = db
    .prepare<[Scope & { expression: string }], number>(
      `SELECT count(*) FROM (SELECT 1 FROM ${MATCHES} LIMIT ${COMMON_FROM})`,
    )
    .pluck()

  const fragments = db.prepare<[string], SearchFragment>(`${FRAGMENTS_OF_MEETING} ORDER BY g.rowid`)
  const fragmentsById = db.prepare<[string, string], SearchFragment>(
    `${FRAGMENTS_OF_MEETING} AND g.id IN (SELECT value FROM json_each(?)) ORDER BY g.rowid`,
  )

  return {
    ...createSearchReads(db),

    /** A participant is known by name, since one person is "s1" here and "s2" there. */
    buildQueryPlanContext(project: string): QueryPlanContext {
      return {
        knownTags: new Set(knownTags.all(project)),
        knownParticipants: knownNames.all(project).map(({ nameLc, nameStem }) => ({
          id: nameLc,
          nameLc,
          nameStem: nameStem ?? stemFirstName(nameLc),
        })),
        today: new Date(),
        hasMeetingIn: (range) =>
          inDateRange.get({ project, meetingId: null, tags: null, ...range }) !== undefined,
      }
    },

    /** Only those that somebody gave: «что нового» asks about no «Новая встреча». */
    titles: (scope: Scope) => titles.all(scope).filter(({ text }) => !DEFAULT_TITLES.has(text)),
    tags: (scope: Scope) => tags.all(scope),
    summaries: (scope: Scope) => summaries.all(scope),
    newestFirst: (scope: Scope) => newestFirst.all(scope),

    /** Whether anything matches the full-text expression, but not much. */
    isRare(expression: string, scope: Scope): boolean {
      const count = countUpToCommon.get({ ...scope, expression }) ?? 0
      return count > 0 && count < COMMON_FROM
    },

    withTags: (names: readonly string[], scope: Scope) =>
      withTags.all({ ...scope, names: JSON.stringify(names) }),
    withParticipants: (names: readonly string[], scope: Scope) =>
      withParticipants.all({ ...scope, names: JSON.stringify(names) }),
    inDateRange: (range: DateRange, scope: Scope) => inDateRange.all({ ...scope, ...range }),

    fragments: (meetingId: string) => fragments.all(meetingId),
    /** In the order of the transcript, whatever the order of the ids. */
    fetchFragmentsForSegments: (meetingId: string, segmentIds: readonly string[]) =>
      fragmentsById.all(meetingId, JSON.stringify(segmentIds)),
  }
}
