import type { SearchHit } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import type { Tables } from '../../tables/tables.ts'
import type { VectorIndex } from '../../vectors/vectorIndex.ts'
import { createTagListing, rankedHits } from '../hits.ts'
import { readRequest } from '../request.ts'
import { FTS_ROW_LIMIT, type MatchedTurn, type Scope } from '../searchReads.ts'
import { createAgentReads, TRANSCRIBED } from './agentReads.ts'
import { scoreMeetings } from './agentScores.ts'
import { passagePicker } from './passages.ts'
import { buildQueryPlan } from './queryPlan.ts'
import { createQuestion } from './question.ts'
import type { Word } from './words.ts'

type AgentSearchDeps = Pick<Tables, 'db' | 'meetings'> & Pick<VectorIndex, 'vectorLeg'>

/**
 * Finds the meetings of one project that are most likely to answer a question, and what to send of them.
 * What counts most, also for the source that is named, is how much of the question a text fits.
 * `npm run bench -- questions` shows which answers a change wins and loses.
 */
export function createAgentSearch({ db, meetings, vectorLeg }: AgentSearchDeps) {
  const reads = createAgentReads(db)
  const tagListing = createTagListing(db, TRANSCRIBED)

  function turnsWith(words: readonly Word[], scope: Scope): MatchedTurn[] {
    const search = (sought: readonly Word[]) =>
      reads.matchSegments(sought.map(({ expression }) => expression).join(' OR '), scope)
    const turns = search(words)
    if (turns.length < FTS_ROW_LIMIT) return turns
    // SQLite ranks long turns low, so the only one that has some word may have been cut off.
    const unseen = words.filter(({ isIn }) => !turns.some(({ text }) => isIn(text)))
    return [...turns, ...unseen.flatMap((word) => search([word]))]
  }

  return async function searchForAgent(request: SearchRequest): Promise<SearchHit[]> {
    const { query, scope } = readRequest(request)
    if (query === '') return tagListing(scope)

    // The only wait comes first, so that all else reads the same state of the library.
    const nearest = await vectorLeg(query, scope)
    const cards = reads.cards(scope)
    const plan = buildQueryPlan(query, new Date())
    const question = createQuestion(plan, { name: scope.project, cards }, reads)
    const found = { cards, turns: turnsWith(question.sought, scope), nearest }
    const pickPassages = passagePicker(question, found)
    return rankedHits(meetings, {
      scope,
      scores: scoreMeetings(question, found),
      fragmentsOf: (id, cap) => pickPassages(id, reads.turns(id), cap),
    })
  }
}
