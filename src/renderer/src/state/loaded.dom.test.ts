/*
 * Checks values that the page loads once and keeps, when answers fail, come late or overtake each
 * other. The tests go through the app's actions and settle the requests in a chosen order, then
 * look at the state. Three rules are at stake: callers share a load under way, an answer never
 * replaces one asked for later, and a list or account read before a change must not undo it.
 */
import type { Template } from '@kelo/shared-types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { anAccount } from '../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../test/support/page/lateAnswers.ts'
import { settle, startApp } from '../../../../test/support/page/startApp.tsx'

const builtIn: Template = { id: 'standard', name: 'Стандарт', structure: '', builtin: true }
const own: Template = { id: 'own', name: 'Мой', structure: '', builtin: false }
const signedIn = { getAuth: async () => anAccount() }

test('a failed list is asked for again by whoever needs it next, and once for all of them', async () => {
  const listTemplates = () => Promise.reject(new Error('HTTP 503'))
  const { kelo, actions, state } = await startApp({ api: { ...signedIn, listTemplates } })
  expect(state()).toMatchObject({ templates: [], templatesLoad: 'failed' })

  const lists = lateAnswers(kelo.listTemplates)
  // The first call starts a request and the second joins it. The third, after the answer, finds
  // the list loaded, so the total is two: the failed load and one retry.
  actions.loadTemplates()
  actions.loadTemplates()
  expect(state().templatesLoad).toBe('retrying')
  await lists.answer(0, [builtIn])
  actions.loadTemplates()
  expect(state()).toMatchObject({ templates: [builtIn], templatesLoad: 'loaded' })
  expect(kelo.listTemplates).toHaveBeenCalledTimes(2)
})

test('a list that never comes counts as failed, until it does come', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { kelo, actions, state } = await startApp()
  const lists = lateAnswers(kelo.getModels)
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const inTime = expect(actions.getCachedModels()).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(15_000)
  await inTime
  expect(state().agentModelsLoad).toBe('failed')
  void actions.getCachedModels()
  // This answers the first request, which had already counted as failed. No later one has answered
  // yet, so it is still the newest and is kept.
  await lists.answer(0, [])
  expect(state().agentModelsLoad).toBe('loaded')
})

test('a change counts although the list is late, and the list does not undo it', async () => {
  const { kelo, actions, state } = await startApp()
  const lists = lateAnswers(kelo.listTemplates)
  kelo.login.mockResolvedValue(anAccount())
  await actions.login('a', 'p')
  kelo.createTemplate.mockResolvedValue(own)
  await actions.createTemplate(own)
  // This list was asked for before the template was created, so its answer is dropped and asked
  // for again. The request at index 1 began after the change, so its answer stands.
  await lists.answer(0, [builtIn])
  await lists.answer(1, [builtIn, own])
  expect(state().templates).toEqual([builtIn, own])
})

test('a change whose answer comes after a list that shows it counts once', async () => {
  const { kelo, actions, state } = await startApp({ api: signedIn })
  kelo.listTemplates.mockResolvedValue([builtIn, own])
  kelo.login.mockResolvedValue(anAccount())
  const creations = lateAnswers(kelo.createTemplate)
  await actions.login('a', 'p')
  void actions.createTemplate(own)
  await settle()
  // The list already holds this template by now, so applying the change must not add it a second
  // time.
  await creations.answer(0, own)
  expect(state().templates).toEqual([builtIn, own])
})

test('of two changes at once, the one that the service made last counts', async () => {
  const { kelo, actions, state } = await startApp({ api: signedIn })
  const changes = lateAnswers(kelo.updateName)
  kelo.refreshMe.mockResolvedValue(anAccount({ name: 'Анна' }))
  void actions.updateName('Аня')
  void actions.updateName('Анна')
  await changes.answer(1, anAccount({ name: 'Анна' }))
  // The older change answers last, which does not tell which one the service made last. Nothing is
  // applied; the account is read again, and `refreshMe` decides.
  await changes.answer(0, anAccount({ name: 'Аня' }))
  expect(state().auth?.name).toBe('Анна')
})

test('neither a late read nor the older of two undoes what is newer', async () => {
  const { kelo, actions, state } = await startApp({ api: signedIn })
  const reads = lateAnswers(kelo.refreshMe)
  void actions.refreshAuth()
  kelo.updateName.mockResolvedValue(anAccount({ name: 'Анна' }))
  await actions.updateName('Анна')
  // The change came in between, so this answer is discarded and the read repeated as request 1.
  // The refresh below is therefore request 2, and once it has answered, request 1 is too old to be
  // written.
  await reads.answer(0, anAccount({ name: 'Старое' }))
  expect(state().auth?.name).toBe('Анна')

  void actions.refreshAuth()
  await reads.answer(2, anAccount({ name: 'Новое' }))
  await reads.answer(1, anAccount({ name: 'Анна' }))
  await settle()
  expect(state().auth?.name).toBe('Новое')
})
