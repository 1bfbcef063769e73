/*
 * Checks the agent's chats through the opened store: the order of turns and chats, who may reach a
 * chat, and how damaged or older JSON is read. The tests share one sample turn and build a fresh
 * database with a counting clock. Where the public methods cannot show or cause a state, they go
 * to the tables through rawDb.
 */
import { UNKNOWN_CITATION_FALLBACK } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'

const turn = {
  question: 'Что решили?',
  answer: 'Выпускаем.',
  citation: [{ meetingId: 'm1', title: 'Планёрка', tc: '00:05', kind: 'note' as const }],
  scopeMeetingId: 'deleted-meeting',
  attachedMeetings: [{ id: 'm2', name: 'Синк' }],
}

function setUp() {
  // Each reading of the clock is one higher than the last, so no two changes share a time and the
  // order of the list is certain.
  let time = 0
  const db = openTestDb({ now: () => ++time })
  const start = (firstQuestion: string, account?: string) =>
    db.createAgentConversation({ firstQuestion, projectId: 'Релиз' }, account).id
  const titles = (account?: string, limit?: number) =>
    db.listAgentConversations(limit, account).map((chat) => chat.title)
  return { db, start, titles }
}

test('keeps turns in order and lists the chat that changed last first', () => {
  const { db, start, titles } = setUp()
  const conversationId = start(' Первый ')
  const second = start('Второй')
  db.appendAgentMessage({ ...turn, conversationId })
  db.appendAgentMessage({ ...turn, conversationId, question: 'А сроки?' })

  expect(db.getAgentConversation(conversationId)).toMatchObject({
    projectId: 'Релиз',
    messages: [
      { ...turn, seq: 0 },
      { question: 'А сроки?', seq: 1 },
    ],
  })
  // The second chat last changed when it was started, before the two turns gave the first chat a
  // later time.
  expect(titles()).toEqual(['Первый', 'Второй'])
  db.updateAgentConversationTitle(second, 'я'.repeat(80))
  // Retitling counts as a change too, so the second chat now leads. Its 80 letters are cut to 60
  // and an ellipsis.
  expect(titles(undefined, 1)).toEqual([`${'я'.repeat(60)}…`])

  db.deleteAgentConversation(conversationId)
  expect(db.rawDb().prepare('SELECT * FROM agent_messages').all()).toEqual([])
})

test("no account sees or touches another's chats; a guest's are everyone's", () => {
  const { db, start, titles } = setUp()
  start('Гостевой')
  const conversationId = start('Анны', 'anna@example.com')

  // The undefined stands for a guest, who must not see Anna's chat either.
  for (const stranger of ['boris@example.com', undefined]) {
    expect(titles(stranger)).toEqual(['Гостевой'])
    expect(db.getAgentConversation(conversationId, stranger)).toBeNull()
    expect(() => db.appendAgentMessage({ ...turn, conversationId }, stranger)).toThrow(
      `Agent conversation not found: ${conversationId}`,
    )
    // Unlike the append, these two pass without an error; the list of Anna's titles below shows
    // that they changed nothing.
    db.updateAgentConversationTitle(conversationId, 'Чужой', stranger)
    db.deleteAgentConversation(conversationId, stranger)
  }
  expect(titles('anna@example.com')).toEqual(['Анны', 'Гостевой'])
})

test.each([
  ['{"title":"Старая","tc":"03:00"}', { title: 'Старая', tc: '03:00', meetingId: null }],
  ['{"title":"Старая"}', { title: 'Старая', tc: '—', meetingId: null }],
  ['{not json', UNKNOWN_CITATION_FALLBACK],
  ['null', UNKNOWN_CITATION_FALLBACK],
])('reads a turn whose JSON columns hold %s', (json, citation) => {
  const { db, start } = setUp()
  const conversationId = start('Вопрос')
  db.appendAgentMessage({ ...turn, conversationId })
  const sql = 'UPDATE agent_messages SET citations_json = ?, attached_meetings_json = ?'
  // Both columns get the same JSON. A lone object still makes a citation, its gaps filled from the
  // fallback, but it is no list of attached meetings and so yields none.
  db.rawDb().prepare(sql).run(json, json)

  expect(db.getAgentConversation(conversationId)?.messages).toMatchObject([
    { citation: [citation], attachedMeetings: [] },
  ])
})
