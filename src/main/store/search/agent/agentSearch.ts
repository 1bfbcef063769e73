import { NO_TIMECODE, type SearchFragment, type SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import type { Tables } from '../../tables/tables.ts'
import type { VectorIndex } from '../../vectors/vectorIndex.ts'
import type { VectorHit } from '../../vectors/vectorRows.ts'
import { createTagListing, MAX_TOTAL_FRAGMENTS, rankedHits } from '../hits.ts'
import { addRanks, lift, type Scores, STEEP } from '../rankFusion.ts'
import { ftsString, readRequest } from '../request.ts'
import { fragmentsIn, type MatchedTurn, type Scope } from '../searchReads.ts'
import { createSpellings } from '../spellings.ts'
import { contentStems, tokenize } from '../text/tokenize.ts'
import { createAgentReads, TRANSCRIBED } from './agentReads.ts'
import { LAST_MEETING } from './dateRange.ts'
import {
  buildLexicalMatchers,
  isWholeStem,
  type LexicalMatcher,
  type LexicalRow,
  otherCases,
  rankByLexicalMatch,
  wordsIn,
} from './lexicalMatch.ts'
import { passageOf } from './passage.ts'
import { buildQueryPlan, type QueryPlan } from './queryPlan.ts'

const LEXICAL_LEG_LIMIT = 50

// Beside 1 for the words that were said, and for those of the card.
const RECENCY_WEIGHT = 0.5
const VEC_WEIGHT = 0.25
/** For what was said with the people asked about: more than their newest meeting has for being new. */
const WITH_THEM = 1.75
/** For the meetings of a day that the question names: more than they could lack otherwise. */
const BOOST = 5
/** How many of them get it. */
const BOOSTED_MEETINGS = 6
/** What they get if «акт за октябрь» is asked about, of which others may tell more. */
const OF_THEN = 1
/** How many tell what is new about a project, beside those that say its name. */
const NEWS_MEETINGS = 3

// How much a passage fits a question, beside 1 for each word. A question that names a day is about it,
// unless another passage fits two words more. Who is named counts less than what is asked about.
const ON_DAY = 1.5
const ON_NAME = 0.4

/** Of a meeting's turns. Small talk such as «что сказали?» is near to many a question. */
const MAX_MEANT = 2

/** What is looked for. */
type SearchWords = Pick<QueryPlan, 'terms' | 'phrases'>

type AgentSearchDeps = Pick<Tables, 'db' | 'meetings'> & Pick<VectorIndex, 'vectorLeg'>

/** Finds the meetings of one project that are most likely to answer a question. */
export function createAgentSearch({ db, meetings, vectorLeg }: AgentSearchDeps) {
  const reads = createAgentReads(db)
  const spellingsOf = createSpellings(db)
  const tagListing = createTagListing(db, TRANSCRIBED)

  function ftsQueryOf({ terms, phrases }: SearchWords): string {
    const verbatim = [...phrases, ...terms.flatMap(otherCases)]
    return buildAgentFtsQuery({ terms, phrases: verbatim.flatMap(spellingsOf) })
  }

  /**
   * For SQLite, a word counts the less the longer the turn is. So an hour of one speaker, in which all
   * words of the question meet, would come after every short turn with the commonest of them. The
   * rare words are therefore also looked for alone.
   */
  function matchSegments(words: SearchWords, scope: Scope): MatchedTurn[] {
    const all = reads.matchSegments(ftsQueryOf(words), scope)
    if (all.length <= MAX_TOTAL_FRAGMENTS) return all
    const withRareWord = words.terms
      .map((term) => ftsQueryOf({ terms: [term], phrases: [] }))
      .filter((expression) => reads.isRare(expression, scope))
      .flatMap((expression) => reads.matchSegments(expression, scope))
    return [...withRareWord, ...all]
  }

  /** Those with the most words first. «Что Анна говорила про отпуск?» asks for her own before them. */
  function turnsWith(words: readonly LexicalMatcher[], plan: QueryPlan, scope: Scope) {
    const { participants } = plan
    const isAskedFor = ({ speakerName }: SearchFragment) =>
      participants.some(({ nameLc }) => nameLc === speakerName.toLowerCase())
    const matching = matchSegments(plan, scope)
    return mostTelling(matching, words).sort(
      (a, b) => Number(isAskedFor(b)) - Number(isAskedFor(a)),
    )
  }

  /** The best meetings of the day, or of the month, that the question names. */
  function computeCandidateIds({ dateRange }: QueryPlan, scope: Scope, scores: Scores): string[] {
    const scoreOf = (id: string) => scores.get(id) ?? 0
    const ids = dateRange ? reads.inDateRange(dateRange, scope) : []
    return ids.sort((a, b) => scoreOf(b) - scoreOf(a)).slice(0, BOOSTED_MEETINGS)
  }

  /**
   * What matched by word, else what lies nearest in meaning, and then the turns with the most words of
   * the question or its people. Of equals the longest come first, as a greeting is short.
   */
  function fragmentPicker(
    names: readonly LexicalMatcher[],
    matchers: readonly LexicalMatcher[],
    turns: readonly MatchedTurn[],
    nearest: readonly VectorHit[],
    isAboutMeetings: boolean,
  ) {
    // So is every turn if the question names nobody.
    const isByOrToThem = ({ speakerName, text }: SearchFragment) =>
      names.every(({ find }) => find(`${speakerName}\n${text}`) >= 0)

    return (meetingId: string, cap: number): SearchFragment[] => {
      const matched = distinctFragments(fragmentsIn(meetingId, turns))
      const told = reads.fragments(meetingId)
      // «Где корпоратив?» was asked there too, and the next turn answers it.
      const answersTo = ({ text }: SearchFragment) =>
        text.includes('?') ? told.filter((_, index) => told[index - 1]?.text === text) : []
      const said = distinctFragments(matched.flatMap((turn) => [turn, ...answersTo(turn)]))
      // «Альфа» or «в пятницу» is said in passing, and what was new or was said then in other turns.
      if (!isAboutMeetings && matched.some(isByOrToThem)) return said.slice(0, cap)
      const all = told.sort((a, b) => b.text.length - a.text.length)
      // «Какие задачи у Виктора?» also means what he is asked for without the word «задача».
      const others = matched.length > 0 ? all.filter(isByOrToThem) : all
      const near = nearest.filter((hit) => hit.meetingId === meetingId).map((hit) => hit.segmentId)
      const meant = reads.fetchFragmentsForSegments(meetingId, near.slice(0, MAX_MEANT))
      const found = matched.length > 0 ? said : meant
      return distinctFragments([...found, ...mostTelling(others, matchers)]).slice(0, cap)
    }
  }

  return async function searchForAgent(request: SearchRequest): Promise<SearchHit[]> {
    const { query, scope } = readRequest(request)
    if (query === '') return tagListing(scope)

    // The only wait comes first, so that every other leg reads the same state of the library.
    const nearest = await vectorLeg(query, scope)
    const plan = buildQueryPlan(query, reads.buildQueryPlanContext(scope.project))
    const words = buildLexicalMatchers(plan.terms, plan.phrases)
    const names = buildLexicalMatchers(plan.participants.map(({ nameStem }) => nameStem))
    const turns = turnsWith(words, plan, scope)
    const cards = reads.cards(scope)
    const withThem = cards.filter(({ text }) => names.every(({ find }) => find(text) >= 0))
    // «Что нового по Альфе?» is also answered by that project's newest meetings, as few say its name.
    const isOfProject = isAboutProject(plan, scope.project, [...turns, ...cards])
    const askedProject = isOfProject ? scope.project : ''

    const scores: Scores = new Map()
    const said = turns.map((turn) => turn.meetingId)
    const matchers = [...words, ...names]
    addRanks(scores, said, STEEP)
    addRanks(scores, rankByLexicalMatch(cards, matchers, LEXICAL_LEG_LIMIT), STEEP)
    const near = nearest.map((hit) => hit.meetingId)
    addRanks(scores, near, STEEP, VEC_WEIGHT)
    // Recordings that nobody has named are news only if none says the project's name.
    const news = cards.filter(({ hasTitle }) => isOfProject && (hasTitle || said.length === 0))
    const newest = idsOf(news).slice(0, NEWS_MEETINGS)
    const newestFirst = idsOf(cards).filter((id) => scores.has(id) || newest.includes(id))
    addRanks(scores, newestFirst, STEEP, RECENCY_WEIGHT)
    const saidWithThem = idsOf(withThem).filter((id) => names.length > 0 && said.includes(id))
    lift(scores, saidWithThem, WITH_THEM)

    const ofDay = computeCandidateIds(plan, scope, scores)
    // «О чём договорились на последнем созвоне с Анной?» names that meeting, whatever the others say.
    const isLast = ofDay.length === 0 && query.search(LAST_MEETING) >= 0
    const asked = isLast ? idsOf(withThem).slice(0, NEWS_MEETINGS) : ofDay
    const { times } = plan
    const isOfThen =
      !isLast && times !== undefined && turns.some(({ text }) => isOf(times, wordsIn(text, words)))
    const sources = isLast ? asked.slice(0, 1) : isOfThen ? [] : asked
    lift(scores, asked, isOfThen ? OF_THEN : BOOST)

    const isAboutMeetings = isOfProject || (asked.length > 0 && !isOfThen)
    const fragmentsOf = fragmentPicker(names, matchers, turns, nearest, isAboutMeetings)
    return rankedHits(meetings, { scope, scores, fragmentsOf }).map((hit) => {
      const fragments = hit.fragments.map((fragment) => {
        const text = passageOf(fragment.text, matchers)
        // What says the name of the asked project is no better a source than its other meetings.
        const passage = `${askedProject}\n${hit.title}\n${fragment.speakerName}\n${text}`
        const matches = {
          ...Object.fromEntries(wordsIn(passage, names).map((name) => [name, ON_NAME])),
          ...Object.fromEntries(wordsIn(passage, words).map((word) => [word, 1])),
          ...(sources.includes(hit.meetingId) && { [`day: ${hit.meetingId}`]: ON_DAY }),
        }
        return { ...fragment, text, matches }
      })
      return { ...hit, fragments }
    })
  }
}

const idsOf = (cards: readonly LexicalRow[]) => cards.map(({ id }) => id)

/** Stems match by prefix in the stemmed column, and phrases exactly in the verbatim one. */
export function buildAgentFtsQuery({ terms, phrases }: SearchWords): string {
  const anyOf = (column: string, items: string[]) =>
    items.length > 0 ? [`${column} : (${items.join(' OR ')})`] : []
  const prefixes = terms.map((term) => ftsString(term) + (isWholeStem(term) ? '' : '*'))
  return [...anyOf('text_stem', prefixes), ...anyOf('text', phrases.map(ftsString))].join(' OR ')
}

/**
 * Whether a turn with these words speaks of a thing of the time that is asked about, as many do of «акт
 * за октябрь», and none of «сводка за октябрь».
 */
const isOf = (times: readonly string[], said: readonly string[]) =>
  said.some((word) => !times.includes(word)) &&
  (times.length === 0 || said.some((word) => times.includes(word)))

/**
 * Whether a question is about the project itself, whose meetings need not say its name: it asks for
 * nothing else, or for nothing that their texts have, as «Какой статус у Альфы?» may.
 */
function isAboutProject(
  { terms, phrases }: SearchWords,
  project: string,
  found: readonly { text: string }[],
): boolean {
  const asked = [...terms, ...contentStems(tokenize(phrases.join(' ')))]
  const name = tokenize(`проект project ${project.toLowerCase().replaceAll('ё', 'е')}`)
  const named = contentStems(name)
  const isNamed = (stem: string) =>
    named.includes(stem) || otherCases(stem).some((word) => name.includes(word))
  const others = asked.filter((stem) => !isNamed(stem))
  const matchers = buildLexicalMatchers(others)
  return (
    others.length < asked.length && !found.some(({ text }) => wordsIn(text, matchers).length > 0)
  )
}

/** Those with the most words of the question first. One counts the less, the more of them have it. */
function mostTelling<T extends SearchFragment>(turns: T[], matchers: readonly LexicalMatcher[]) {
  const weights = new Map(turns.map((turn) => [turn, 0]))
  for (const { find } of matchers) {
    const having = turns.filter((turn) => find(`${turn.speakerName}\n${turn.text}`) >= 0)
    for (const turn of having) weights.set(turn, (weights.get(turn) ?? 0) + 1 / having.length)
  }
  return turns.sort((a, b) => (weights.get(b) ?? 0) - (weights.get(a) ?? 0))
}

/** One fragment for each timecode. A document's chunks have none, and differ by their text. */
function distinctFragments(fragments: readonly SearchFragment[]): SearchFragment[] {
  const repeats = (a: SearchFragment, b: SearchFragment) =>
    a.tc === b.tc && (a.tc !== NO_TIMECODE || a.text === b.text)
  return fragments.filter(
    (fragment, index) => fragments.findIndex((other) => repeats(fragment, other)) === index,
  )
}
