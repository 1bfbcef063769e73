/*
 * Drives the account members through a whole facade against a scripted backend, and compares what
 * the page is told (`getAuth`, `getSettings`, the chat list) with the account that
 * `kelo.accountEmail()` reports. Tests that need a particular order hold a request, await
 * `arrived` so that it is surely in flight, change the account, and then release the answer.
 * `relaunch` starts another facade on the same stored state, which separates what is persisted
 * from what lives in memory.
 */
import { expect, test, vi } from 'vitest'
import { cloudFacade } from '../../../../test/support/facade/testFacade.ts'
import type { AnnouncementBridge } from '../../../shared/api/index.ts'
import { BackendClient } from '../../backend/backendClient.ts'
import { ACCOUNT_CHANGED_MESSAGE } from '../../backend/errors.ts'

test('the account follows registration, a restart, a sign-out and a lost session', async () => {
  const { backend, anna, relaunch, ...first } = await cloudFacade()
  const email = 'new@example.com'
  await first.api.register({ email, password: 'long-enough-password', tosConsent: true })
  expect(backend.requests('POST /auth/register')[0]?.body).toHaveProperty('deviceHash')
  await first.kelo.close()

  // The stored session outlives the restart, but the email is held in memory, so it stays null
  // until `getAuth` has restored the account.
  const { kelo, api, onLoggedOut } = relaunch()
  expect([kelo.accountEmail(), await kelo.account.hasSession()]).toEqual([null, true])
  expect(await api.getAuth()).toMatchObject({ email })
  expect(kelo.accountEmail()).toBe(email)

  // Not awaited on purpose: `logout` clears the account before its first await, so the email must
  // be gone while the request is still running.
  const signedOut = api.logout()
  expect(kelo.accountEmail()).toBeNull()
  await signedOut

  await api.login(anna)
  // Both steps are needed: an expired access token makes the next call depend on the session, and
  // that has been revoked.
  backend.revokeSessions(anna)
  backend.expireAccessTokens()
  await expect(api.listTemplates()).rejects.toThrow('session expired')
  expect(kelo.accountEmail()).toBeNull()
  expect(onLoggedOut).toHaveBeenCalledOnce()
})

test('whoever registers the address of a deleted account gets neither its chats nor its consent', async () => {
  const { api, anna, boris } = await cloudFacade()
  // The title is taken from the first question, so each chat below can be recognised by the text
  // it was created with.
  const chat = (firstQuestion: string) =>
    api.createAgentConversation({ firstQuestion, projectId: null })
  const titles = async () => (await api.listAgentConversations()).map(({ title }) => title)
  // Created before any sign-in, so it is stored under no account and shows up in the list of each
  // account below.
  await chat('Гость')
  // The order matters: anna comes last and is therefore the account that `deleteAccount` removes.
  for (const account of [boris, anna]) {
    await api.login(account)
    await api.setCloudConsent()
    await chat(account.email)
  }

  await api.deleteAccount()
  expect(await titles()).toEqual(['Гость'])
  await api.register({ ...anna, tosConsent: true })
  expect(await titles()).toEqual(['Гость'])
  expect(await api.getSettings()).toMatchObject({ cloudConsentAt: null })

  // Forgetting is keyed by email, so the chat and the consent of the other account are still
  // there.
  await api.login(boris)
  expect(await titles()).toEqual([boris.email, 'Гость'])
  expect(await api.getSettings()).toMatchObject({ cloudConsentAt: expect.any(String) })
})

// The three cases differ in how this device meets the new account: by registering it, by signing
// in to it, or by signing in while `GET /me` is failing.
test.each(['here', 'on another device', 'on another device, and shown late,'])(
  'an account that was deleted on another device and registered again %s has not agreed',
  async (where) => {
    const { api, anna, backend } = await cloudFacade()
    await api.login(anna)
    await api.setCloudConsent()
    await api.createAgentConversation({ firstQuestion: 'Зарплата', projectId: null })
    // The token is borrowed to delete the account past the API, so `deleteAccount` does not run
    // here and the local consent and chat remain.
    const [{ token } = {}] = backend.requests('POST /consent')
    const headers = { authorization: `Bearer ${token}` }
    await fetch(`${backend.url}/auth/account`, { method: 'DELETE', headers })

    // Either false or the function that ends the standing 503, hence the check before it is
    // called.
    const showAccount = where.includes('late') && backend.always('GET /me').answer(503)
    if (where === 'here') await api.register({ ...anna, tosConsent: true })
    else await api.login(backend.addAccount({ email: anna.email }))
    if (showAccount) showAccount()
    await api.getAuth()
    expect(await api.getSettings()).toMatchObject({ cloudConsentAt: null })
    // Registering forgets the chats stored under the address, while a sign-in clears just the
    // consent, so the list is checked in this case alone.
    if (where === 'here') expect(await api.listAgentConversations()).toEqual([])
  },
)

test('whatever a sign-in overtakes leaves the new account alone', async () => {
  const { kelo, api, backend, anna, boris } = await cloudFacade()
  await api.login(anna)
  const restore = backend.once('GET /me').hold()
  const restored = api.getAuth()
  // Waiting here makes the first hold catch the restore, and leaves the second one for the
  // refresh.
  await restore.arrived
  const refresh = backend.once('GET /me').hold()
  const refreshed = api.refreshMe()
  await refresh.arrived

  await api.login(boris)
  restore.release()
  expect(await restored).toBeNull()
  // Even a 500 has to surface as a change of account, because the `finally` in `forThisSession`
  // replaces the request's own error.
  refresh.release(500)
  await expect(refreshed).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)

  expect(kelo.accountEmail()).toBe(boris.email)
})

test('a failed check of the account leaves it signed in', async () => {
  const { kelo, api, backend, anna } = await cloudFacade()
  await api.login(anna)
  backend.once('GET /me').answer(503)
  // A null outcome with the session still present skips `acceptMe`, so the email stays. The
  // consent below would be refused without one.
  expect(await api.getAuth()).toBeNull()
  expect(kelo.accountEmail()).toBe(anna.email)
  await api.setCloudConsent()
})

// Each row holds the outcome of the restore, what `getAuth` returns for it, and the event that is
// tracked.
test.each([
  ['timeout', null, 'auth_restore_timeout'],
  ['unavailable', 'unavailable', 'auth_restore_unavailable'],
] as const)('a restore that ends in %s changes nothing', async (outcome, answer, event) => {
  const { kelo, api, backend, anna } = await cloudFacade()
  await api.login(anna)
  vi.spyOn(BackendClient.prototype, 'restore').mockResolvedValue(outcome)

  // Asked twice, because the same outcome must be reported to the statistics just once.
  expect([await api.getAuth(), await api.getAuth()]).toEqual([answer, answer])

  expect(kelo.accountEmail()).toBe(anna.email)
  await kelo.analytics.shutdown(30_000)
  expect(backend.events().map(({ name }) => name)).toEqual([event])
})

test('a change of account reaches every listener, whichever of them fails', async () => {
  const order: string[] = []
  // Records its name before it throws, so the order shows that each listener ran although the one
  // before it failed.
  const failing = (name: string) => () => {
    order.push(name)
    throw new Error(name)
  }
  // Nothing here calls the bridge.
  const bridge = {} as AnnouncementBridge
  const create = vi.fn(() => ({ bridge, invalidate: failing('bridge') }))
  const { kelo, api, anna, backend } = await cloudFacade({
    deps: { createAnnouncementBridge: create },
  })
  await api.login(anna)
  expect(create).not.toHaveBeenCalled()
  kelo.announcements()
  expect(kelo.announcements()).toBe(bridge)
  expect(create).toHaveBeenCalledOnce()
  // Registered before the page listener, yet expected last: the announcements are cleaned up and
  // announced before the account change is.
  kelo.onAuthChange(failing('auth'))
  kelo.onAnnouncementsChange(failing('page'))
  await api.trackEvent('auth_restore_timeout')

  await api.logout()

  expect(order).toEqual(['bridge', 'page', 'auth'])
  // The event was tracked before the sign-out, so it must still be sent under the account that was
  // current then.
  await expect.poll(backend.events).toMatchObject([{ account: anna.email }])
})

test('with statistics off nothing is queued, also after a restart', async () => {
  const { kelo, api, relaunch } = await cloudFacade()
  await api.trackEvent('auth_restore_timeout')
  expect(kelo.analytics.hasPending()).toBe(true)

  await api.setAnalyticsEnabled(false)
  // Switching the statistics off also drops the event that was already waiting.
  expect(kelo.analytics.hasPending()).toBe(false)
  await kelo.close()

  const next = relaunch()
  await next.api.trackEvent('auth_restore_timeout')
  expect(next.kelo.analytics.hasPending()).toBe(false)
})
