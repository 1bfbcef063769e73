/*
 * Prepares its statements once per database and returns the function that turns a request into
 * hits. Matching turns, titles and tags each give a ranked list of meeting ids, and the three
 * lists are fused into one score per meeting. The matched turns are kept, since they also supply
 * the fragments shown with a hit.
 */
import type { SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import { foldLetters } from '../../../shared/foldLetters.ts'
import type { Tables } from '../tables/tables.ts'
import { createTagListing, rankedHits } from './hits.ts'
import { addRanks, type Scores } from './rankFusion.ts'
import { ftsString, readRequest } from './request.ts'
import {
  createSearchReads,
  fragmentsIn,
  IN_SCOPE,
  NEWEST_FIRST,
  type Scope,
} from './searchReads.ts'
import { createSpellings, withoutYo } from './spellings.ts'

const SUBSTRING_LEG_LIMIT = 50
/** Neighbouring ranks count nearly the same, so what is found in several ways comes first. */
const K = 60

/** The Search screen's search. It is literal: one phrase in transcripts, titles and tags. */
export function createMeetingSearch({ db, meetings }: Pick<Tables, 'db' | 'meetings'>) {
  const reads = createSearchReads(db)
  const spellingsOf = createSpellings(db)
  const tagListing = createTagListing(db)
  const selectIds = (condition: string) =>
    db
      .prepare<[Scope & { text: string }], string>(
        `SELECT m.id FROM meetings m WHERE ${IN_SCOPE} AND ${condition}
         ORDER BY ${NEWEST_FIRST}, m.rowid LIMIT ${SUBSTRING_LEG_LIMIT}`,
      )
      .pluck()
  const searchTitles = selectIds(`instr(${withoutYo('m.title_lc')}, @text)`)
  const searchTags = selectIds(
    `EXISTS (SELECT 1 FROM meeting_tags t
       WHERE t.meeting_id = m.id AND instr(${withoutYo('t.tag_lc')}, @text))`,
  )

  return function search(request: SearchRequest): SearchHit[] {
    const { query, scope } = readRequest(request)
    // `instr` finds an empty text in every title, so a blank query must not get further.
    if (query === '') return tagListing(scope)

    // «ещё» becomes `"ещё" OR "еще"` if the index holds both.
    const turns = reads.matchSegments(spellingsOf(query).map(ftsString).join(' OR '), scope)
    const substring = { ...scope, text: foldLetters(query) }
    const scores: Scores = new Map()
    for (const ids of [
      turns.map((turn) => turn.meetingId),
      searchTitles.all(substring),
      searchTags.all(substring),
    ]) {
      // Rank 10 in two lists gives 2/70, about 0.029, and beats a single first place with 1/60,
      // about 0.017.
      addRanks(scores, ids, K)
    }
    return rankedHits(meetings, {
      scope,
      scores,
      fragmentsOf: (meetingId, cap) => fragmentsIn(meetingId, turns).slice(0, cap),
    })
  }
}
