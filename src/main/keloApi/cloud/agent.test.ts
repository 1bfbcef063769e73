import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../test/support/builders.ts'
import { cloudFacade } from '../../../../test/support/facade/testFacade.ts'
import { ACCOUNT_CHANGED_MESSAGE } from '../../backend/errors.ts'

const QUESTION = { mode: 'query', query: 'Что решили?', requestId: 'r1' } as const
const SUMMARY = { meetingId: 'm1', templateId: 'standard' }

const callbacks = () => [vi.fn(), vi.fn(), vi.fn()] as const

test('nothing is sent without the consent of the account that is signed in', async () => {
  const { api, backend, anna, boris } = await cloudFacade({ meetings: [aMeeting()] })
  async function expectClosedGate() {
    await expect(api.askAgent(QUESTION)).rejects.toThrow('CONSENT_REQUIRED')
    await expect(api.askAgentStream(QUESTION, vi.fn())).rejects.toThrow('CONSENT_REQUIRED')
    await expect(api.generateSummary(SUMMARY)).rejects.toThrow('CONSENT_REQUIRED')
    expect(await api.getSettings()).toMatchObject({ cloudConsentAt: null })
  }

  await expect(api.setCloudConsent()).rejects.toThrow('no signed-in account')
  await expectClosedGate()
  await api.login(anna)
  await api.login(boris)
  await expectClosedGate()
  backend.once('POST /consent').answer(500)
  await expect(api.setCloudConsent()).rejects.toThrow('HTTP 500')
  await expectClosedGate()
  expect([...backend.requests('POST /agent'), ...backend.requests('POST /agent/stream')]).toEqual(
    [],
  )

  await api.setCloudConsent()
  expect(await api.askAgent(QUESTION)).toMatchObject({ kind: 'answer' })
})

test('a consent keeps its time, and one withdrawn at the service is not given again', async () => {
  const { api, backend, anna, settings } = await cloudFacade()
  const cloudConsentAt = '2026-07-27T00:00:00.000Z'
  settings.patch({ cloudConsentByAccount: { [anna.email]: cloudConsentAt } })

  await api.login(anna)
  anna.hasCloudConsent = false
  await api.refreshMe()

  expect(await api.getSettings()).toMatchObject({ cloudConsentAt })
  await expect(api.askAgent(QUESTION)).rejects.toThrow('HTTP 403 [consent_required]')
  expect(backend.requests('POST /consent')).toEqual([])
})

test('a round ends with an answer, with searches, or with nothing when it is stopped', async () => {
  const { api, backend, anna } = await cloudFacade()
  await api.login(anna)
  backend.agent.reply({ answer: ['Да', '.'], budgetNote: 'shortened' }, { search: ['бюджет'] })
  const [onDelta, onCitation, onToolCalls] = callbacks()
  const ask = () => api.askAgentStream(QUESTION, onDelta, onCitation, onToolCalls)

  expect(await ask()).toBe('r1')
  await ask()
  backend.agent.live().send({ delta: 'Нач' })
  onDelta.mockImplementation(() => api.cancelAgentStream('r1'))
  await ask()

  expect(onDelta.mock.calls).toEqual([['Да'], ['.'], ['Нач']])
  expect(onCitation.mock.calls).toEqual([[[], 'shortened', 'Да.']])
  expect(onToolCalls.mock.calls).toMatchObject([[[{ args: { query: 'бюджет' } }]]])
})

test('a second account gets neither the conversations nor a late answer of the first', async () => {
  const { api, backend, anna, boris } = await cloudFacade({ meetings: [aMeeting()] })
  await api.login(anna)
  const { id } = await api.createAgentConversation({ firstQuestion: 'Секрет', projectId: null })
  const held = [backend.once('POST /agent').hold(), backend.once('POST /agent/stream').hold()]
  const heard = callbacks()
  const late = Promise.allSettled([
    api.generateSummary(SUMMARY),
    api.askAgentStream(QUESTION, ...heard),
  ])
  await Promise.all(held.map(({ arrived }) => arrived))

  await api.login(boris)
  for (const answer of held) answer.release()

  const dropped = { reason: { message: ACCOUNT_CHANGED_MESSAGE } }
  expect(await late).toMatchObject([dropped, dropped])
  expect(heard.flatMap(({ mock }) => mock.calls)).toEqual([])
  expect(await api.listMeetings()).toMatchObject([{ summaryGenerated: false }])

  const turn = {
    question: 'А?',
    answer: 'Б',
    citation: [],
    scopeMeetingId: null,
    attachedMeetings: [],
  }
  const append = () => api.appendAgentMessage({ ...turn, conversationId: id })
  expect([await api.listAgentConversations(), await api.getAgentConversation(id)]).toEqual([
    [],
    null,
  ])
  await expect(append()).rejects.toThrow('not found')
  await api.deleteAgentConversation(id)

  await api.login(anna)
  await append()
  await api.renameAgentConversation(id, 'Моё')
  expect(await api.getAgentConversation(id)).toMatchObject({ title: 'Моё', messages: [turn] })
  await api.deleteAgentConversation(id)
  expect(await api.listAgentConversations()).toEqual([])
})
