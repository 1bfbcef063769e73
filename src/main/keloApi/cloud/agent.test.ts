/*
 * Tests the agent members through the facade: who may send a question, how a streamed round ends,
 * and what remains of one account's work after another signs in. Consent is followed from both
 * sides, as the local record that `withConsent` reads and as the flag that the backend keeps on
 * the account, and the two are made to disagree. Counting the requests that reached the backend
 * tells a local refusal from one by the service.
 */
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../test/support/builders.ts'
import { cloudFacade } from '../../../../test/support/facade/testFacade.ts'
import { ACCOUNT_CHANGED_MESSAGE } from '../../backend/errors.ts'

const QUESTION = { mode: 'query', query: 'Что решили?', requestId: 'r1' } as const
const SUMMARY = { meetingId: 'm1', templateId: 'standard' }

/**
 * In the order in which `askAgentStream` takes them: text, citation, tool calls.
 */
const callbacks = () => [vi.fn(), vi.fn(), vi.fn()] as const

test('nothing is sent without the consent of the account that is signed in', async () => {
  const { api, backend, anna, boris } = await cloudFacade({ meetings: [aMeeting()] })
  async function expectClosedGate() {
    await expect(api.askAgent(QUESTION)).rejects.toThrow('CONSENT_REQUIRED')
    await expect(api.askAgentStream(QUESTION, vi.fn())).rejects.toThrow('CONSENT_REQUIRED')
    await expect(api.generateSummary(SUMMARY)).rejects.toThrow('CONSENT_REQUIRED')
    expect(await api.getSettings()).toMatchObject({ cloudConsentAt: null })
  }

  // Without an email this fails before the backend is asked.
  await expect(api.setCloudConsent()).rejects.toThrow('no signed-in account')
  await expectClosedGate()
  await api.login(anna)
  await api.login(boris)
  await expectClosedGate()
  // The local record follows the service's yes, so a failed request must leave the gate closed.
  backend.once('POST /consent').answer(500)
  await expect(api.setCloudConsent()).rejects.toThrow('HTTP 500')
  await expectClosedGate()
  // The refusals above came from the gate itself, before anything was sent.
  expect([...backend.requests('POST /agent'), ...backend.requests('POST /agent/stream')]).toEqual(
    [],
  )

  await api.setCloudConsent()
  expect(await api.askAgent(QUESTION)).toMatchObject({ kind: 'answer' })
})

test('a consent ends once the account or a refusal says so, and holds again after a yes', async () => {
  const { kelo, api, backend, anna, settings, relaunch } = await cloudFacade()
  const cloudConsentAt = '2026-07-27T00:00:00.000Z'
  // Has to precede the sign-in: the account state reads the stored consents once and works from
  // its own copy afterwards.
  settings.patch({ cloudConsentByAccount: { [anna.email]: cloudConsentAt } })
  const sent = () => backend.requests('POST /agent').length
  const ask = () => api.askAgent(QUESTION)

  await api.login(anna)
  expect(await api.getSettings()).toMatchObject({ cloudConsentAt })
  // The local record still says yes, so the next question is sent and refused with a 403. That
  // refusal clears the record, and the question after it stops at the gate.
  anna.hasCloudConsent = false
  await expect(ask()).rejects.toThrow('HTTP 403 [consent_required]')
  await expect(ask()).rejects.toThrow('CONSENT_REQUIRED')
  await api.setCloudConsent()
  await ask()
  // The question refused by the service and the one after the new yes; the one stopped locally
  // does not count.
  expect(sent()).toBe(2)

  backend.agent.reply({ error: 'consent_required' })
  await expect(api.askAgentStream(QUESTION, vi.fn())).rejects.toThrow('consent_required')
  await expect(ask()).rejects.toThrow('CONSENT_REQUIRED')
  // The backend still has the consent on record, so a fresh look at the account opens the gate
  // again.
  await api.refreshMe()
  await ask()

  anna.hasCloudConsent = false
  await api.refreshMe()
  await expect(ask()).rejects.toThrow('CONSENT_REQUIRED')
  await kelo.close()
  // The withdrawn consent was written to the settings too, so a restart does not bring it back.
  const next = relaunch()
  await next.api.getAuth()
  await expect(next.api.askAgent(QUESTION)).rejects.toThrow('CONSENT_REQUIRED')
  expect(sent()).toBe(3)
})

test('a late look at the account takes back no consent that was given meanwhile', async () => {
  const { api, backend, boris } = await cloudFacade()
  await api.login(boris)
  // One hold for each look. Both looks start before the consent is given, so `knowsConsent` is
  // false by the time they answer and their consent flag is ignored.
  const late = [backend.once('GET /me').hold(), backend.once('GET /me').hold()]
  const looks = [api.refreshMe(), api.getAuth()]
  await Promise.all(late.map(({ arrived }) => arrived))
  await api.setCloudConsent()
  for (const answer of late) answer.release()
  await Promise.all(looks)
  expect(await api.askAgent(QUESTION)).toMatchObject({ kind: 'answer' })
})

test('a round ends with an answer, with searches, or with nothing when it is stopped', async () => {
  const { api, backend, anna } = await cloudFacade()
  await api.login(anna)
  // One reply per round: the first `ask` gets the answer in two pieces, the second gets the
  // search.
  backend.agent.reply({ answer: ['Да', '.'], budgetNote: 'shortened' }, { search: ['бюджет'] })
  const [onDelta, onCitation, onToolCalls] = callbacks()
  const ask = () => api.askAgentStream(QUESTION, onDelta, onCitation, onToolCalls)

  expect(await ask()).toBe('r1')
  await ask()
  backend.agent.live().send({ delta: 'Нач' })
  // Cancels from inside the callback, while the request is still tracked under `r1`. The round
  // then resolves without calling `onCitation` or `onToolCalls`.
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
  // `allSettled` takes up both rejections at once, so neither goes unhandled while the accounts
  // are switched.
  const late = Promise.allSettled([
    api.generateSummary(SUMMARY),
    api.askAgentStream(QUESTION, ...heard),
  ])
  await Promise.all(held.map(({ arrived }) => arrived))

  await api.login(boris)
  for (const answer of held) answer.release()

  const dropped = { reason: { message: ACCOUNT_CHANGED_MESSAGE } }
  expect(await late).toMatchObject([dropped, dropped])
  // The late stream may not reach even `onDelta`, since its text belongs to the first account.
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
  // Resolves without an error but must delete nothing: the first account still appends to this
  // conversation below.
  await api.deleteAgentConversation(id)

  await api.login(anna)
  await append()
  await api.renameAgentConversation(id, 'Моё')
  expect(await api.getAgentConversation(id)).toMatchObject({ title: 'Моё', messages: [turn] })
  await api.deleteAgentConversation(id)
  expect(await api.listAgentConversations()).toEqual([])
})
