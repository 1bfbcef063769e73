/*
 * Checks what text and evidence the agent's context holds for a question and for a later search
 * round. Canned hits take the place of the search, and the character budget is set per test, so
 * that each outcome follows from block lengths, scores and fits. The results cover the context
 * text, the numbered fragments, the hits narrowed to what went in, and the source for a citation.
 */
import type { SearchHit } from '@kelo/shared-types'
import { expect, test, vi } from 'vitest'
import { aHit, aMeeting, aSegment } from '../../../../../test/support/builders.ts'
import { assembleAgentContext, assembleMergedAgentContext } from './assemble.ts'
import { type AgentContextScope, type SearchMeetings, searchForScope } from './scope.ts'

const PROJECT: AgentContextScope = { kind: 'project', projectName: 'Альфа' }
/**
 * One UTF-16 unit per letter, so the count is also the length that the budget sees.
 */
const letters = (count: number) => 'я'.repeat(count)

function assemble(
  hits: SearchHit[],
  fragmentCharBudget: number,
  scope: AgentContextScope = PROJECT,
) {
  return assembleAgentContext('вопрос', {
    scope,
    fragmentCharBudget,
    searchMeetings: async () => hits,
  })
}

test('the whole library is searched by project, and its hits go in by score', async () => {
  const found: Record<string, SearchHit[]> = {
    A: [aHit('a1', ['текст'], { score: 0.5 }), aHit('a2', ['текст'], { score: 0.1 })],
    B: [aHit('b1', ['текст'], { score: 0.9 }), aHit('b2', ['текст'], { score: 0.5 })],
  }
  // Each project is searched separately, so the order below can only come from merging the two
  // lists. a1 and b2 tie at 0.5, and the one from the project named first leads.
  const { fragments } = await assembleAgentContext('вопрос', {
    scope: { kind: 'whole-base', projectNames: ['A', 'B'] },
    searchMeetings: async ({ project }) => found[project] ?? [],
    fragmentCharBudget: 1000,
  })
  expect(fragments?.map(({ n, meetingId }) => `${n} ${meetingId}`)).toEqual([
    '1 b1',
    '2 a1',
    '3 b2',
    '4 a2',
  ])
})

test('a fragment that does not fit is skipped without using up a number', async () => {
  // Only the second passage of the first hit is short enough for 1000 characters. The first is
  // tried as number 1 and refused, so the number is still free for the next.
  const hits = [aHit('a', [letters(5000), 'влезает']), aHit('b', [letters(5000)])]
  const result = await assemble(hits, 1000)
  expect(result.context).toBe(
    '[Fragment 1 — Meeting: Встреча a · 2026-05-12 · 00:02]\nАнна: влезает\n---',
  )
  expect(result.fragments).toEqual([
    { n: 1, meetingId: 'a', title: 'Встреча a', date: '2026-05-12', tc: '00:02' },
  ])
  // Meeting b has lost its only fragment, so the whole hit is gone.
  expect(result.hits).toMatchObject([{ meetingId: 'a', fragments: [{ text: 'влезает' }] }])
  // The source is sought among the hits that were sent, so a skipped passage cannot be cited.
  expect(result.topFragment?.tc).toBe('00:02')
})

test('a transcript that is too long follows the passages that the search found in it', async () => {
  const { segments, speakers } = aMeeting({ segments: [aSegment({ text: letters(5000) })] })
  const fullText = { segments, speakers, title: 'Лекция', date: '2026-05-12' }
  const scope = { kind: 'meeting', meetingId: 'a', project: 'Альфа', fullText } as const
  const { context } = await assemble([aHit('a', ['искомое'])], 1000, scope)
  // The found block comes first; the transcript's start gets what that block and the join leave of
  // the 1000 characters, and ends in the truncation marker.
  expect(context).toMatch(/^\[Fragment 1 .+\nАнна: искомое\n---\n\[Meeting: Лекция .+\n.+яяя \[/)
  // Within 6000 characters the transcript fits whole, so the found passage is not repeated in
  // front of it.
  expect((await assemble([aHit('a', ['искомое'])], 6000, scope)).context).not.toMatch('искомое')
})

test('the line feeds between blocks count against the budget', async () => {
  const hits = [aHit('a', ['раз', 'два', 'три'])]
  const { length } = (await assemble(hits, 1000)).context
  // A budget equal to the text's length still holds all three blocks. Were the two joins not
  // counted, three would also pass with one character less.
  expect((await assemble(hits, length)).fragments).toHaveLength(3)
  expect((await assemble(hits, length - 1)).fragments).toHaveLength(2)
})

test('a question about one meeting looks for passages in that one alone', async () => {
  const search = vi.fn(async () => [])
  await searchForScope('смета', { kind: 'meeting', meetingId: 'a', project: 'Альфа' }, search)
  expect(search.mock.calls).toEqual([[{ query: 'смета', project: 'Альфа', meetingId: 'a' }]])
})

test('without hits a project has an empty index, and a meeting none at all', async () => {
  // An empty list and a missing field mean different things to the service, so both cases are
  // pinned. With no passages there is no source either.
  expect(await assemble([], 1000)).toMatchObject({ context: '', fragments: [] })
  const meeting = { kind: 'meeting', meetingId: 'a', project: 'Альфа' } as const
  expect(await assemble([], 1000, meeting)).not.toHaveProperty('fragments')
})

test('the source is the passage that fits most, unless that of another meeting does as well', async () => {
  const fitting = (id: string, ...fits: number[]) =>
    aHit(id, [], {
      fragments: fits.map((fit) => ({
        tc: '00:01',
        speakerName: 'Анна',
        text: `${id} ${fit}`,
        fit,
      })),
    })
  const source = async (...hits: SearchHit[]) => (await assemble(hits, 5000)).topFragment?.text
  // The two passages at 0.9 belong to the same meeting, so the tie is harmless and the first of
  // them wins.
  expect(await source(fitting('opening', 0), fitting('answer', 0.2, 0.9, 0.9))).toBe('answer 0.9')
  // Here the tie is between two meetings, and neither is preferred.
  expect(await source(fitting('plan', 0.9), fitting('another', 0.9))).toBeUndefined()
})

test('a search round takes turns between its queries, then adds the earlier evidence once', async () => {
  const paragraphs = ['первый', 'второй'].map((text) => ({ tc: '—', speakerName: '', text }))
  const note = aHit('note', [], { kind: 'note', fragments: paragraphs })
  const searchMeetings = vi.fn<SearchMeetings>(async ({ query }) =>
    query === 'q1'
      ? [aHit('a1', ['a1']), aHit('a2', ['a2'])]
      : [aHit('b1', ['b1']), { ...note, fragments: paragraphs.slice(1) }],
  )

  // Taking turns gives a1, b1, a2 and the note's second paragraph. Of the earlier evidence only
  // the note's first paragraph is new: repeats are told by meeting, time code and text, so one hit
  // can be dropped in part.
  const { hits = [] } = await assembleMergedAgentContext({
    queries: ['q1', 'q2'],
    previousHits: [note, aHit('a1', ['a1'])],
    scope: PROJECT,
    searchMeetings,
    fragmentCharBudget: 1000,
  })
  const texts = hits.flatMap(({ fragments }) => fragments.map(({ text }) => text))
  expect(texts).toEqual(['a1', 'b1', 'a2', 'второй', 'первый'])
  expect(searchMeetings.mock.calls).toEqual([
    [{ query: 'q1', project: 'Альфа' }],
    [{ query: 'q2', project: 'Альфа' }],
  ])
})

test.each([
  [50_000, 12],
  [5000, 3],
])('with a budget of %d a search round carries %d long fragments', async (budget, count) => {
  // A block is its 1500 letters and some 66 characters of header, speaker and terminator. Later
  // rounds are capped at 20,000 characters, which holds twelve such blocks but not thirteen,
  // however large the budget; 5000 holds three.
  const { fragments } = await assembleMergedAgentContext({
    queries: ['q'],
    previousHits: [],
    scope: PROJECT,
    searchMeetings: async () =>
      Array.from({ length: 40 }, (_, at) => aHit(`m${at}`, [letters(1500)])),
    fragmentCharBudget: budget,
  })
  expect(fragments).toHaveLength(count)
})
