// Asks a library all questions whose answers it has, of the agent's search and of a plain one.

import type { SearchFragment, SearchHit } from '@kelo/shared-types'
import { scratchFolder } from '../../scripts/lib/commands.ts'
import { type MeetingStoreDb, openMeetingStoreDb } from '../../src/main/store/meetingStoreDb.ts'
import { ftsString } from '../../src/main/store/search/request.ts'
import { stemToken, tokenize } from '../../src/main/store/search/text/tokenize.ts'
import {
  buildFromSearchFragments,
  findSource,
} from '../../src/renderer/src/agent/context/fragments.ts'
import { searchProjects } from '../../src/renderer/src/lib/meetings/searchProjects.ts'
import { elapsedMs } from '../harness.ts'
import { type Answer, type Question, readAnswers } from './answers.ts'
import { type LibrarySize, makeMeetings } from './meetings.ts'
import { PROJECTS } from './projects.ts'

/** What the passages of one question may take up on their way to the service. */
const BUDGET_CHARS = 50_000

export const SCOPES = ['the whole library', 'one project'] as const
export type Scope = (typeof SCOPES)[number]

export interface Finding {
  /** The place of the answer among the passages that are sent, or -1. */
  place: number
  source: 'right' | 'wrong' | 'none'
  ms: number
}

export interface AskedQuestion extends Question {
  scope: Scope
  agent: Finding
  plain: Finding
}

type Search = (request: { query: string; project: string }) => Promise<SearchHit[]>

/** As many passages as the agent's search gives: turns with any word of the question, best first. */
function plainSearch(store: MeetingStoreDb): Search {
  const turns = store
    .rawDb()
    .prepare<[string, string], Omit<SearchHit, 'fragments'> & SearchFragment>(
      `SELECT m.id AS meetingId, m.title, m.project, m.date, -f.rank AS score,
         f.tc, f.speaker_name AS speakerName, f.text
       FROM search_fts f JOIN meetings m ON m.id = f.meeting_id
       WHERE search_fts MATCH ? AND m.project = ? ORDER BY f.rank LIMIT 20`,
    )
  return async ({ query, project }) => {
    const anyWord = tokenize(query).map(stemToken).map(ftsString).join(' OR ')
    const found = turns.all(`text_stem : (${anyWord})`, project)
    return found.map((turn) => ({ ...turn, fragments: [turn] }))
  }
}

function isAnswer({ project, from, to, text }: Answer, hit: SearchHit, passage: SearchFragment) {
  const isOfThen = hit.project === project && from <= hit.date && hit.date <= to
  // A long turn may be sent without its end.
  return isOfThen && passage.text.includes(text.slice(0, 60))
}

/** Searches as the agent's panel does, and looks for the answer in what would be sent. */
async function find(
  answer: Answer,
  query: string,
  projects: string[],
  search: Search,
): Promise<Finding> {
  let hits: SearchHit[] = []
  const ms = await elapsedMs(async () => {
    hits = await searchProjects(projects, (project) => search({ query, project }))
  })
  const { sentHits } = buildFromSearchFragments(hits, BUDGET_CHARS)
  const sent = sentHits.flatMap((hit) =>
    hit.fragments.map((passage) => isAnswer(answer, hit, passage)),
  )
  const source = findSource(sentHits)
  const isRight = source && isAnswer(answer, source.topHit, source.topFragment)
  return { ms, place: sent.indexOf(true), source: source ? (isRight ? 'right' : 'wrong') : 'none' }
}

export async function askLibrary(size: LibrarySize): Promise<AskedQuestion[]> {
  const projects = PROJECTS.slice(0, size.projects)
  const names = projects.map(({ name }) => name)
  const answers = readAnswers().filter(({ project }) => names.includes(project))

  using scratch = scratchFolder('kelo-bench-')
  const store = openMeetingStoreDb({ dbDir: scratch.path })
  store.seedIfEmpty(makeMeetings(projects, answers, size), [])
  const searchPlainly = plainSearch(store)

  const asked: AskedQuestion[] = []
  for (const answer of answers) {
    for (const question of answer.questions) {
      for (const scope of SCOPES) {
        const searched = scope === 'one project' ? [answer.project] : names
        const agent = await find(answer, question.text, searched, store.searchForAgent)
        const plain = await find(answer, question.text, searched, searchPlainly)
        asked.push({ ...question, scope, agent, plain })
      }
    }
  }
  store.close()
  return asked
}
