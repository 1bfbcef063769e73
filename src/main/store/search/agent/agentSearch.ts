import { NO_TIMECODE, type SearchFragment, type SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import type { Tables } from '../../tables/tables.ts'
import type { VectorIndex } from '../../vectors/vectorIndex.ts'
import type { VectorHit } from '../../vectors/vectorRows.ts'
import { createTagListing, MAX_TOTAL_FRAGMENTS, rankedHits } from '../hits.ts'
import { ftsString, readRequest } from '../request.ts'
import type { Scope, SegmentMatches } from '../searchReads.ts'
import { createSpellings } from '../spellings.ts'
import { contentStems, tokenize } from '../text/tokenize.ts'
import { createAgentReads, TRANSCRIBED } from './agentReads.ts'
import { scoreMeetings } from './agentScores.ts'
import {
  buildLexicalMatchers,
  isWholeStem,
  type LexicalRow,
  rankByLexicalMatch,
} from './lexicalMatch.ts'
import { passageOf } from './passage.ts'
import { buildQueryPlan, type QueryPlan } from './queryPlan.ts'

const LEXICAL_LEG_LIMIT = 50

interface AgentSearchDeps extends Pick<Tables, 'db' | 'meetings'>, Pick<VectorIndex, 'vectorLeg'> {
  now: () => number
}

/** Finds the meetings of one project that are most likely to answer a question. */
export function createAgentSearch({ db, meetings, vectorLeg, now }: AgentSearchDeps) {
  const reads = createAgentReads(db)
  const spellingsOf = createSpellings(db)
  const tagListing = createTagListing(db, TRANSCRIBED)

  function lexicalLegs({ terms, phrases, filters }: QueryPlan, scope: Scope) {
    const matchers = buildLexicalMatchers(terms, phrases)
    if (matchers.length === 0) {
      const tagged = reads.withTags(filters.tags ?? [], scope).filter(meetings.isTranscribed)
      return { title: [], tag: tagged.slice(0, LEXICAL_LEG_LIMIT), summary: [] }
    }
    const rank = (rows: LexicalRow[]) => rankByLexicalMatch(rows, matchers, LEXICAL_LEG_LIMIT)
    return {
      title: rank(reads.titles(scope)),
      tag: rank(reads.tags(scope)),
      summary: scope.meetingId ? [] : rank(reads.summaries(scope)),
    }
  }

  /**
   * For SQLite, a word counts the less the longer the turn is. So an hour of one speaker, in which all
   * words of the question meet, would come after every short turn with the commonest of them. The
   * rare words are therefore also looked for alone.
   */
  function matchSegments(plan: Omit<QueryPlan, 'filters'>, scope: Scope): SegmentMatches {
    const all = reads.matchSegments(buildAgentFtsQuery(plan), scope)
    if (all.ids.length <= MAX_TOTAL_FRAGMENTS) return all
    const queryFor = (terms: string[]) => buildAgentFtsQuery({ terms, phrases: [] })
    const rareTerms = plan.terms.filter((term) => reads.isRare(queryFor([term]), scope))
    const telling = reads.matchSegments(queryFor(rareTerms), scope)
    return {
      ids: [...telling.ids, ...all.ids],
      fragmentsOf: (id) => [...telling.fragmentsOf(id), ...all.fragmentsOf(id)],
    }
  }

  function computeCandidateIds({ filters }: QueryPlan, scope: Scope): string[] {
    const dated = filters.dateRange && reads.inDateRange(filters.dateRange, scope)
    const [first = [], ...others] = [
      filters.tags && reads.withTags(filters.tags, scope),
      filters.participants && reads.withParticipants(filters.participants, scope),
      dated,
    ].filter((ids) => ids !== undefined)
    const required = others.map((ids) => new Set(ids))
    const fitting = first.filter((id) => required.every((ids) => ids.has(id)))
    // «что решили вчера по бюджету» is about yesterday, though only other meetings have that tag.
    return fitting.length > 0 ? fitting : (dated ?? [])
  }

  /**
   * What matched by word, else what lies nearest in meaning, else how the meeting begins. A meeting
   * that fits the hints is read whole, as the words that made a hint were not searched for.
   */
  function fragmentPicker(
    query: string,
    segments: SegmentMatches,
    nearest: readonly VectorHit[],
    hinted: ReadonlySet<string>,
  ) {
    // All the words of the question, those that name a tag or a speaker included.
    const matchers = buildLexicalMatchers([...new Set(contentStems(tokenize(query)))], [])

    function withMostWords(meetingId: string, cap: number): SearchFragment[] {
      const fragments = reads.firstFragments(meetingId, -1)
      const rows = fragments.map(({ text }, index) => ({ id: String(index), text }))
      return rankByLexicalMatch(rows, matchers, cap).flatMap((id) => fragments[Number(id)] ?? [])
    }

    function pick(meetingId: string, cap: number): SearchFragment[] {
      const matched = distinctFragments(
        hinted.has(meetingId) ? withMostWords(meetingId, cap) : segments.fragmentsOf(meetingId),
      )
      if (matched.length > 0) return matched.slice(0, cap)
      const near = nearest.filter((hit) => hit.meetingId === meetingId).map((hit) => hit.segmentId)
      return near.length > 0
        ? reads.fetchFragmentsForSegments(meetingId, near.slice(0, cap))
        : reads.firstFragments(meetingId, cap)
    }

    return (meetingId: string, cap: number) =>
      pick(meetingId, cap).map((fragment) => ({
        ...fragment,
        text: passageOf(fragment.text, matchers),
      }))
  }

  return async function searchForAgent(request: SearchRequest): Promise<SearchHit[]> {
    const { query, scope } = readRequest(request)
    if (query === '') return tagListing(scope)

    // The only wait comes first, so that every other leg reads the same state of the library.
    const nearest = await vectorLeg(query, scope)
    const plan = buildQueryPlan(query, reads.buildQueryPlanContext(scope.project))
    const phrases = plan.phrases.flatMap(spellingsOf)
    const segments = matchSegments({ ...plan, phrases }, scope)
    const { scores, fitting, reserved } = scoreMeetings({
      legs: {
        fts: segments.ids,
        vector: nearest.map((hit) => hit.meetingId),
        ...lexicalLegs(plan, scope),
      },
      hinted: computeCandidateIds(plan, scope),
      hasHints: Object.keys(plan.filters).length > 0,
      newestFirst: scope.meetingId ? [] : reads.newestFirst(scope),
      isTranscribed: meetings.isTranscribed,
      nowMs: now(),
    })
    const hasNamed = plan.filters.tags ?? plan.filters.participants
    const fragmentsOf = fragmentPicker(query, segments, nearest, hasNamed ? fitting : new Set())
    return rankedHits(meetings, { scope, scores, reserved, fitting, fragmentsOf })
  }
}

/** Stems match by prefix in the stemmed column, and phrases exactly in the verbatim one. */
export function buildAgentFtsQuery({ terms, phrases }: Omit<QueryPlan, 'filters'>): string {
  const anyOf = (column: string, items: string[]) =>
    items.length > 0 ? [`${column} : (${items.join(' OR ')})`] : []
  const prefixes = terms.map((term) => ftsString(term) + (isWholeStem(term) ? '' : '*'))
  return [...anyOf('text_stem', prefixes), ...anyOf('text', phrases.map(ftsString))].join(' OR ')
}

/** One fragment for each timecode. A document's chunks have none, and differ by their text. */
function distinctFragments(fragments: readonly SearchFragment[]): SearchFragment[] {
  const repeats = (a: SearchFragment, b: SearchFragment) =>
    a.tc === b.tc && (a.tc !== NO_TIMECODE || a.text === b.text)
  return fragments.filter(
    (fragment, index) => fragments.findIndex((other) => repeats(fragment, other)) === index,
  )
}
