import { expect, test } from 'vitest'
import { appendAgentMessageSchema } from './conversations.ts'
import { agentRequestSchema } from './request.ts'
import { agentStreamFrameSchema } from './stream.ts'

const summary = { mode: 'summary', templateId: 't', transcript: 'a', transcriptionSeconds: 0 }
const call = { id: 'c1', name: 'search_meetings', args: { query: 'бюджет' } }
const cited = { meetingId: 'm1', title: 'T', tc: '00:01' }

test('a request without a mode is a question, and a summary keeps no note ids', () => {
  expect(agentRequestSchema.parse({ query: 'q' })).toEqual({ mode: 'query', query: 'q' })
  expect(agentRequestSchema.parse({ ...summary, notes: [{ id: 'a', text: 'b' }] })).toEqual({
    ...summary,
    notes: [{ text: 'b' }],
  })
})

test.each([
  [
    { ...summary, notes: [{ text: 'a'.repeat(2500) }, { text: 'b' }] },
    'validation.notesOverBudget',
  ],
  [{ ...summary, query: 'q', transcriptionSeconds: undefined }, 'transcriptionSeconds'],
  [{ query: 'q', toolCalling: { round: 4 } }, 'round'],
  [{ query: 'q', history: Array(7).fill({ q: '', a: '' }) }, 'history'],
])('the error of a refused request says why, from inside the union (%#)', (request, words) => {
  expect(agentRequestSchema.safeParse(request).error?.message).toContain(words)
})

test.each([
  [{ delta: '!', future: true }, { delta: '!' }],
  [
    { done: true, citation: [{ ...cited, kind: 'calendar' }, cited], budgetNote: 'newer', a: '' },
    { done: true, citation: [cited], a: '' },
  ],
  [{ toolCalls: [call] }, { toolCalls: [call] }],
  [{ toolSearch: { query: ' q ' } }, { toolSearch: { query: 'q' } }],
  [{ error: 'llm_unavailable' }, { error: 'llm_unavailable' }],
  [{ done: true, citation: null }, undefined],
  [{ toolCalls: [{ ...call, name: 'delete_meetings' }] }, undefined],
  [{ toolCalls: Array(4).fill(call) }, undefined],
])('reads the frame %j', (frame, read) => {
  expect(agentStreamFrameSchema.safeParse(frame).data).toEqual(read)
})

test('a long answer that cites a meeting with the longest title can be saved', () => {
  const turn = {
    conversationId: 'c',
    question: 'q',
    answer: 'я'.repeat(30_000),
    citation: [{ ...cited, title: `${'я'.repeat(200)} · 22 сентября` }],
    scopeMeetingId: null,
  }
  expect(appendAgentMessageSchema.parse(turn)).toEqual({ ...turn, attachedMeetings: [] })
})
