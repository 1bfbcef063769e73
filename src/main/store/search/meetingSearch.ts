import type { SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import type { Tables } from '../tables/tables.ts'
import { rankedHits, tagListing } from './hits.ts'
import { fuseLegs } from './rankFusion.ts'
import { ftsString, readRequest } from './request.ts'
import { createSearchReads, IN_SCOPE, type Scope } from './searchReads.ts'

const SUBSTRING_LEG_LIMIT = 50

/** The Search screen's search. It is literal: one phrase in transcripts, titles and tags. */
export function createMeetingSearch({ db, meetings }: Pick<Tables, 'db' | 'meetings'>) {
  const reads = createSearchReads(db)
  const selectIds = (sql: string) => db.prepare<[Scope & { text: string }], string>(sql).pluck()
  const searchTitles = selectIds(
    `SELECT m.id FROM meetings m WHERE ${IN_SCOPE} AND instr(m.title_lc, @text)
     ORDER BY m.rowid LIMIT ${SUBSTRING_LEG_LIMIT}`,
  )
  const searchTags = selectIds(
    `SELECT m.id FROM meeting_tags t JOIN meetings m ON m.id = t.meeting_id
     WHERE ${IN_SCOPE} AND instr(t.tag_lc, @text)
     GROUP BY m.id ORDER BY min(t.rowid) LIMIT ${SUBSTRING_LEG_LIMIT}`,
  )

  return function search(request: SearchRequest): SearchHit[] {
    const { query, tags, scope } = readRequest(request)
    const tagged = tags.length > 0 ? reads.taggedMeetings(tags, scope) : undefined
    if (query === '') return tagListing(tagged)

    const segments = reads.matchSegments(ftsString(query), scope)
    const substring = { ...scope, text: query.toLowerCase() }
    const legs = [segments.ids, searchTitles.all(substring), searchTags.all(substring)]
    return rankedHits(meetings, {
      scope,
      scores: fuseLegs(legs.map((ids) => ({ ids, weight: 1 }))),
      only: tagged,
      fragmentsOf: (meetingId, cap) => segments.fragmentsOf(meetingId).slice(0, cap),
    })
  }
}
