/*
 * Takes questions through the consent gate and checks that each is sent once, with what it was
 * asked about, or not at all. Checks and writes of consent are held open where a test has to act
 * in the middle of them.
 */
import { expect, test } from 'vitest'
import { aMeeting, someSettings } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startAgent } from '../../../../../test/support/page/startAgent.ts'
import { settle } from '../../../../../test/support/page/startApp.tsx'

const NO_CONSENT = { api: { getSettings: async () => someSettings() } }

test('a question waits with its attachment, and goes out once however often it is confirmed', async () => {
  const agent = await startAgent(NO_CONSENT)
  agent.attachMeeting(aMeeting())
  // The draft is empty, so the question is made of the attachment's name.
  await agent.ask('')
  expect(agent.state().parkedTurnId).toBe(agent.last()?.turnId)
  expect(agent.service.requests).toEqual([])
  expect(agent.app.state().agentAsked).toBe(false)

  agent.confirmConsent()
  agent.confirmConsent()
  // The first confirmation has already taken the turn from behind the dialog, so the second one
  // and this cancel find nothing parked.
  agent.cancelConsent()
  await settle()
  expect(agent.kelo.setCloudConsent).toHaveBeenCalledOnce()
  expect(agent.service.requests).toMatchObject([
    { query: 'Вопрос по вложению: Планёрка', context: expect.stringContaining('Обсудим бюджет') },
  ])
  expect(agent.state()).toMatchObject({ parkedTurnId: null, thread: [{ pending: true }] })
  expect(agent.app.state().agentAsked).toBe(true)
})

test('a question keeps what it was asked about while the consent is checked and recorded', async () => {
  const meetings = [aMeeting(), aMeeting({ id: 'm2' })]
  const agent = await startAgent({
    ...NO_CONSENT,
    state: { meetings, route: 'meeting', selectedMeetingId: 'm1' },
  })
  const write = lateAnswers(agent.kelo.setCloudConsent)
  await agent.ask('о первой')
  agent.confirmConsent()
  // The second meeting is opened while the consent is being written; the request must still be
  // about the first.
  agent.app.actions.openMeeting('m2')
  await write.answer(0, undefined)
  await agent.service.answer('да')

  const check = lateAnswers(agent.kelo.getSettings)
  await agent.ask('о второй')
  // The same for the check: leaving the meeting must not turn the question into one about the
  // whole library.
  agent.app.actions.go('library')
  await check.answer(0, someSettings({ cloudConsentAt: '2026-01-01T00:00:00Z' }))
  expect(agent.service.requests).toMatchObject([
    { scope: 'meeting', meetingId: 'm1', history: [] },
    { scope: 'meeting', meetingId: 'm2', history: [{ q: 'о первой' }] },
  ])
})

test('a cancel, a failed write and a failed check each end the question unsent', async () => {
  const agent = await startAgent(NO_CONSENT)
  await agent.ask('раз')
  agent.cancelConsent()

  await agent.ask('два')
  const write = lateAnswers(agent.kelo.setCloudConsent)
  agent.confirmConsent()
  // The write fails, so the turn ends with an error although the user had agreed.
  await write.refuse(0, 'fetch failed')

  agent.kelo.getSettings.mockRejectedValueOnce(new Error('no settings'))
  await agent.ask('три')

  // One error for each way out, in the order asked: cancelled, not written, not checked.
  expect(agent.state().thread.map(({ error }) => error?.text())).toEqual([
    'Нужно согласие на отправку данных во внешний ИИ-сервис',
    'Не удалось связаться с ассистентом. Проверьте интернет',
    'Что-то пошло не так, попробуйте ещё раз',
  ])
  expect(agent.service.requests).toEqual([])
  expect(agent.events()).toEqual([])
  expect(agent.app.state().agentAsked).toBe(false)
})

test('a refusal in a later round asks for consent again, and starts over', async () => {
  const { ask, service, state, confirmConsent, events } = await startAgent()
  await ask('вопрос')
  await service.search('ещё')
  await service.say('Начало')
  // The refusal comes in the second round, after a search and some text.
  await service.refuse('Kelo backend: HTTP 403 [consent_required]')
  // The text received so far is dropped, and the same turn waits behind the dialog.
  expect(state().thread).toMatchObject([
    { turnId: state().parkedTurnId, a: '', pending: true, searching: false, error: null },
  ])

  confirmConsent()
  await settle()
  // Rounds 0 and 1 ran before the refusal; the confirmed question begins at 0 again.
  expect(service.requests.map(({ toolCalling }) => toolCalling?.round)).toEqual([0, 1, 0])
  // The question counts as sent both times, and the refusal for consent adds no failure.
  expect(events().map(([name]) => name)).toEqual(['agent_query_sent', 'agent_query_sent'])
})

test('a request that the channel rejects for consent opens the dialog too', async () => {
  const { kelo, ask, state } = await startAgent()
  const start = lateAnswers(kelo.askAgentStream)
  await ask('вопрос')
  // Here the request itself is rejected, with the code in capitals, and the turn must be parked
  // rather than failed.
  await start.refuse(0, 'CONSENT_REQUIRED')
  expect(state().thread).toMatchObject([{ turnId: state().parkedTurnId, error: null }])
})

test('a question at the gate goes with its thread', async () => {
  const agent = await startAgent(NO_CONSENT)
  await agent.ask('за диалогом')
  // The first question is dropped while parked, the second below while its check is still running.
  agent.startNewConversation()
  expect(agent.state().parkedTurnId).toBeNull()

  const check = lateAnswers(agent.kelo.getSettings)
  await agent.ask('на проверке')
  agent.startNewConversation()
  // Consent is found, but the turn is no longer current, so even this answer sends nothing.
  await check.answer(0, someSettings({ cloudConsentAt: '2026-01-01T00:00:00Z' }))
  expect(agent.service.requests).toEqual([])
})
