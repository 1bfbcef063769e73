/*
 * Drives client requests against a test backend that can hold, refuse or drop an answer, and
 * counts what reaches it. Several tests expire the access token, so that the next request needs a
 * refresh, and then interfere while that refresh is under way. What they tell apart is whether the
 * session survives: a refused refresh token ends it, while a failed, late or cancelled request
 * must leave the stored token usable.
 */
import { expect, test, vi } from 'vitest'
import { failWith, signedInCloud, type TestCloud } from '../../../test/support/backend/testCloud.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'

test('refreshes once for many requests, a restore and a refusal that arrives late', async () => {
  const { backend, launch, anna } = await signedInCloud()
  const client = launch()
  const held = backend.once('GET /models').hold()
  const late = client.getModels()
  await held.arrived

  const answers = await Promise.all([
    client.restore(),
    ...Array.from({ length: 10 }, () => client.getMe()),
  ])
  held.release()

  expect(answers).toMatchObject(Array(11).fill({ email: anna.email }))
  expect(await late).toEqual(backend.agent.models)
  // The held request went out before the refresh, so its late refusal says nothing about the new
  // token. It must be repeated with that one, not start a second refresh.
  expect(backend.requests('POST /auth/refresh')).toHaveLength(1)
})

test('ends the session once when the refresh token is refused', async () => {
  const { backend, client, anna, onLoggedOut, onBeforeAuthChange } = await signedInCloud()
  backend.revokeSessions(anna)
  const failures = await Promise.all(
    [client.getMe(), client.getMe()].map((request) => request.catch((error) => error.message)),
  )

  // Both calls share one refused refresh. One of them ends the session, and the other then finds
  // its epoch over. Sorting hides which was first: the space after "Kelo" sorts before the colon.
  expect(failures.sort()).toEqual(['Kelo backend: session expired', ACCOUNT_CHANGED_MESSAGE])
  expect(client.hasSession()).toBe(false)
  expect(onLoggedOut).toHaveBeenCalledOnce()
  expect(onBeforeAuthChange).toHaveBeenCalledBefore(onLoggedOut)
})

// None of these failures proves the refresh token dead, so it must stay stored. The 503 pattern
// ends right after the status because a TokenRefreshError is built without the body, which leaves
// out "busy".
test.each<[string, (cloud: TestCloud) => unknown, RegExp]>([
  [
    'a 503',
    ({ backend }) => backend.once('POST /auth/refresh').answer(503, { code: 'busy' }),
    /^Kelo backend: HTTP 503$/,
  ],
  ['a reset connection', ({ backend }) => backend.once('POST /auth/refresh').reset(), /fetch/],
  [
    'an unreadable secret store',
    ({ secrets }) => vi.spyOn(secrets, 'decrypt').mockImplementation(failWith('locked')),
    /keychain unavailable/,
  ],
])('stays signed in through %s', async (_, spoil, message) => {
  const cloud = await signedInCloud()
  const { backend, client, storedToken } = cloud
  const stored = await storedToken()
  backend.expireAccessTokens()
  spoil(cloud)
  await expect(client.getMe()).rejects.toThrow(message)

  vi.restoreAllMocks()
  expect(await storedToken()).toEqual(stored)
  expect(await client.getMe()).toMatchObject({ email: cloud.anna.email })
  expect(cloud.onLoggedOut).not.toHaveBeenCalled()
})

test('gives up a refresh that gets no answer, and asks again the next time', async () => {
  const { backend, client, anna } = await signedInCloud()
  backend.expireAccessTokens()
  const deadline = new AbortController()
  // Puts the 30-second limit of the refresh in the test's hands. Only the next call gets this
  // signal, so the refresh of the second getMe has a limit of its own.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(deadline.signal)
  backend.once('POST /auth/refresh').hang()
  const request = client.getMe()
  const refresh = await backend.waitForRequest('POST /auth/refresh')
  deadline.abort(new Error('too late'))

  await expect(request).rejects.toThrow('too late')
  await refresh.closed
  // Works only if the failed refresh was cleared from pendingRefresh; otherwise this call would be
  // handed the same rejected promise.
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

test('a summary that is cancelled during a refresh does not cost the session its token', async () => {
  const { backend, client, anna } = await signedInCloud()
  backend.expireAccessTokens()
  const held = backend.once('POST /auth/refresh').hold()
  const cancel = new AbortController()
  const request = { mode: 'summary', templateId: 't', transcript: 'x', requestId: 'r' } as const
  const summary = client.agent({ ...request, transcriptionSeconds: 1 }, cancel.signal)
  await held.arrived
  // The caller's signal is not passed on to the refresh. Were it cancelled here, the service might
  // have rotated the token already and the client would be left with a spent one.
  cancel.abort()
  held.release()

  await expect(summary).rejects.toThrow('aborted')
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

test('takes a second 401 for the answer, not for the end of the session', async () => {
  const { backend, client } = await signedInCloud()
  backend.always('GET /models').answer(401)
  await expect(client.getModels()).rejects.toThrow('HTTP 401')
  // The first request and one repeat after the refresh. A refusal of the repeat goes to the
  // caller.
  expect(backend.requests('GET /models')).toHaveLength(2)
  expect(backend.requests('POST /auth/refresh')).toHaveLength(1)
  expect(client.hasSession()).toBe(true)
})

test('stays signed out when a refresh answers after the sign-out', async () => {
  const { backend, client } = await signedInCloud()
  backend.expireAccessTokens()
  const held = backend.once('POST /auth/refresh').hold()
  const request = client.getMe()
  await held.arrived
  await client.logout()
  held.release()

  // The answer holds valid tokens, but the sign-out has ended their epoch, so they are revoked on
  // the service instead of being stored.
  await expect(request).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  expect([client.hasSession(), client.currentUserId()]).toEqual([false, null])
})
