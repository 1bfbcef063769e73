import { NO_TIMECODE, type SearchFragment, type SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import type { Tables } from '../../tables/tables.ts'
import type { VectorIndex } from '../../vectors/vectorIndex.ts'
import type { VectorHit } from '../../vectors/vectorRows.ts'
import { createTagListing, MAX_TOTAL_FRAGMENTS, rankedHits } from '../hits.ts'
import { ftsString, readRequest } from '../request.ts'
import type { Scope, SegmentMatches } from '../searchReads.ts'
import { createSpellings } from '../spellings.ts'
import { createAgentReads, TRANSCRIBED } from './agentReads.ts'
import { scoreMeetings } from './agentScores.ts'
import {
  buildLexicalMatchers,
  isWholeStem,
  type LexicalMatcher,
  type LexicalRow,
  rankByLexicalMatch,
} from './lexicalMatch.ts'
import { passageOf } from './passage.ts'
import { buildQueryPlan, type QueryPlan } from './queryPlan.ts'

const LEXICAL_LEG_LIMIT = 50

/** What is looked for. */
type SearchWords = Pick<QueryPlan, 'terms' | 'phrases'>

interface AgentSearchDeps extends Pick<Tables, 'db' | 'meetings'>, Pick<VectorIndex, 'vectorLeg'> {
  now: () => number
}

/** Finds the meetings of one project that are most likely to answer a question. */
export function createAgentSearch({ db, meetings, vectorLeg, now }: AgentSearchDeps) {
  const reads = createAgentReads(db)
  const spellingsOf = createSpellings(db)
  const tagListing = createTagListing(db, TRANSCRIBED)

  /**
   * For SQLite, a word counts the less the longer the turn is. So an hour of one speaker, in which all
   * words of the question meet, would come after every short turn with the commonest of them. The
   * rare words are therefore also looked for alone.
   */
  function matchSegments(plan: SearchWords, scope: Scope): SegmentMatches {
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
   * What matched by word, else what lies nearest in meaning. A meeting found in another way shows the
   * turns with the most words of the question, and if there are none, how it begins.
   */
  function fragmentPicker(
    matchers: readonly LexicalMatcher[],
    segments: SegmentMatches,
    nearest: readonly VectorHit[],
  ) {
    function withMostWords(meetingId: string): SearchFragment[] {
      const fragments = reads.fragments(meetingId)
      const counts = new Map(fragments.map((one) => [one, countMatches(one.text, matchers)]))
      return fragments.sort((a, b) => (counts.get(b) ?? 0) - (counts.get(a) ?? 0))
    }

    return (meetingId: string, cap: number): SearchFragment[] => {
      const matched = distinctFragments(segments.fragmentsOf(meetingId))
      if (matched.length > 0) return matched.slice(0, cap)
      const near = nearest.filter((hit) => hit.meetingId === meetingId).map((hit) => hit.segmentId)
      return near.length > 0
        ? reads.fetchFragmentsForSegments(meetingId, near.slice(0, cap))
        : withMostWords(meetingId).slice(0, cap)
    }
  }

  return async function searchForAgent(request: SearchRequest): Promise<SearchHit[]> {
    const { query, scope } = readRequest(request)
    if (query === '') return tagListing(scope)

    // The only wait comes first, so that every other leg reads the same state of the library.
    const nearest = await vectorLeg(query, scope)
    const plan = buildQueryPlan(query, reads.buildQueryPlanContext(scope.project))
    const { names, phrases } = plan
    // Only «что с Анной?» asks for what was said of her.
    const terms = plan.terms.length > 0 ? plan.terms : names
    const segments = matchSegments({ terms, phrases: phrases.flatMap(spellingsOf) }, scope)
    const topic = buildLexicalMatchers(terms, phrases)
    const matchers = buildLexicalMatchers([...plan.terms, ...names], phrases)
    const rank = (rows: LexicalRow[]) => rankByLexicalMatch(rows, matchers, LEXICAL_LEG_LIMIT)
    const { scores, fitting, reserved } = scoreMeetings({
      legs: {
        fts: segments.ids,
        title: rank(reads.titles(scope)),
        tag: rank(reads.tags(scope)),
        summary: scope.meetingId ? [] : rank(reads.summaries(scope)),
        vector: nearest.map((hit) => hit.meetingId),
      },
      hinted: computeCandidateIds(plan, scope),
      hasHints: Object.keys(plan.filters).length > 0,
      newestFirst: scope.meetingId ? [] : reads.newestFirst(scope),
      isTranscribed: meetings.isTranscribed,
      nowMs: now(),
    })
    const fragmentsOf = fragmentPicker(matchers, segments, nearest)
    const hits = rankedHits(meetings, { scope, scores, reserved, fitting, fragmentsOf })
    const passageIn = (title: string) => (fragment: SearchFragment) => {
      const text = passageOf(fragment.text, matchers)
      return { ...fragment, text, matches: countMatches(`${title}\n${text}`, topic) }
    }
    return hits.map((hit) => ({ ...hit, fragments: hit.fragments.map(passageIn(hit.title)) }))
  }
}

function countMatches(text: string, matchers: readonly LexicalMatcher[]): number {
  return matchers.filter((matcher) => matcher(text) >= 0).length
}

/** Stems match by prefix in the stemmed column, and phrases exactly in the verbatim one. */
export function buildAgentFtsQuery({ terms, phrases }: SearchWords): string {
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
