/*
 * Runs the whole agent against a scripted service and checks where turns are stored and which
 * thread stays on screen. The late answers let a test settle calls in an order of its own, which
 * is how the races between loading, creating and starting anew are played out.
 */
import type { AgentConversation } from '@kelo/shared-types'
import { appendAgentMessageSchema } from '@kelo/validation'
import { expect, test } from 'vitest'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startAgent, type TestAgent } from '../../../../../test/support/page/startAgent.ts'

/**
 * The id is part of the question, so an assertion on the text tells which conversation was loaded.
 */
function saved(id: string): AgentConversation {
  const turn = { question: `вопрос ${id}`, answer: 'ответ', citation: [], attachedMeetings: [] }
  const messages = [{ ...turn, id: `${id}-1`, seq: 1, scopeMeetingId: null, createdAt: 0 }]
  return { id, title: id, projectId: null, messages }
}

async function exchange({ ask, service }: TestAgent, question: string): Promise<void> {
  await ask(question)
  await service.answer('ответ')
}

/**
 * One line for each stored turn, in the order of the calls.
 */
const storedIn = ({ kelo }: TestAgent) =>
  kelo.appendAgentMessage.mock.calls.map(([turn]) => `${turn.conversationId}: ${turn.question}`)

test('answers go to the conversation that their thread is', async () => {
  const agent = await startAgent({ api: { getAgentConversation: async (id) => saved(id) } })
  await exchange(agent, 'раз')
  await exchange(agent, 'два')
  await agent.loadConversation('old')
  await exchange(agent, 'три')
  // Loading replaced the thread, so the first two questions are no longer in the history.
  expect(agent.service.requests.at(-1)?.history).toEqual([{ q: 'вопрос old', a: 'ответ' }])

  // This conversation is not the open one, so the loaded turn and the new one stay.
  await agent.deleteConversation('c1')
  expect(agent.state().thread).toHaveLength(2)
  await agent.deleteConversation('old')
  expect(agent.state().thread).toEqual([])
  await exchange(agent, 'четыре')
  // The fourth question was asked in an emptied thread, so a second conversation was created for
  // it.
  expect(storedIn(agent)).toEqual(['c1: раз', 'c1: два', 'old: три', 'c2: четыре'])
})

test('a new chat does not adopt the conversation that was still being created', async () => {
  const agent = await startAgent()
  const creation = lateAnswers(agent.kelo.createAgentConversation)
  await exchange(agent, 'раз')
  agent.startNewConversation()
  await creation.answer(0, { id: 'late' })
  // The turn was bound to the old thread and is still stored, but the new thread must not take
  // over its id.
  expect(storedIn(agent)).toEqual(['late: раз'])
  expect(agent.state().activeConversationId).toBeNull()
})

test('of overlapping loads and a new chat, the last one asked for wins', async () => {
  const { kelo, loadConversation, startNewConversation, state } = await startAgent()
  const loads = lateAnswers(kelo.getAgentConversation)
  void loadConversation('a')
  void loadConversation('b')
  // The newer load is answered first; the older one then arrives last and must change nothing.
  await loads.answer(1, saved('b'))
  await loads.answer(0, saved('a'))
  expect(state()).toMatchObject({ activeConversationId: 'b', thread: [{ q: 'вопрос b' }] })

  void loadConversation('c')
  startNewConversation()
  await loads.answer(2, saved('c'))
  expect(state()).toMatchObject({ activeConversationId: null, thread: [] })
})

test('a citation that breaks the rules is mended or left out, and the turn is kept', async () => {
  const { kelo, ask, service, last } = await startAgent()
  await ask('вопрос')
  await service.answer('ответ', {
    citation: [
      { meetingId: 'm1', title: 'я'.repeat(900), tc: '' },
      { meetingId: '', title: 'Без встречи', tc: '00:01' },
    ],
  })
  const stored = appendAgentMessageSchema.parse(kelo.appendAgentMessage.mock.calls[0]?.[0])
  // The empty time becomes a dash and the overlong title is cut, while a citation without a
  // meeting id cannot be mended and is dropped.
  expect(stored.citation).toMatchObject([{ meetingId: 'm1', tc: '—' }])
  // The thread keeps what the service sent; only the stored copy is mended.
  expect(last()?.citations).toHaveLength(2)
})
