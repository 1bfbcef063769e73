/*
 * Checks how a session begins, changes hands and ends, on the client, in the token file and on the
 * service. Most cases turn on the epoch: work belongs to the account under which it started, and
 * whatever it brings back after a change of account must be dropped without touching the new one.
 * The tests arrange this by holding an answer or a read, signing somebody else in, and then
 * letting it go. Others make the file or the answer faulty and check which tokens remain in use.
 */
import fs from 'node:fs'
import { describe, expect, test, vi } from 'vitest'
import {
  failWith,
  signedInCloud,
  type TestCloud,
  testCloud,
} from '../../../test/support/backend/testCloud.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'

test('announces each change of account while the old token is still held', async () => {
  const { backend, client, signIn, anna, onBeforeAuthChange } = await testCloud()
  const seen: (string | null)[] = []
  onBeforeAuthChange.mockImplementation(() => {
    seen.push(client.currentAccessToken())
    // Thrown on each call, to show that a listener cannot stop a sign-in or a sign-out.
    throw new Error('a faulty listener')
  })

  await expect(client.login(anna.email, 'wrong-password')).rejects.toThrow('HTTP 401')
  await signIn(anna)
  backend.expireAccessTokens()
  await client.getMe()
  const token = client.currentAccessToken()
  await client.logout()

  // Two entries: null from the sign-in, when no token was held yet, and the renewed token from the
  // sign-out. The refused login and the refresh add none, as neither changes the account.
  expect(seen).toEqual([null, token])
  expect(await backend.waitForRequest('POST /auth/logout')).toMatchObject({ token })
})

test('signs out on this device although the service never answers', async () => {
  const { backend, client, launch } = await signedInCloud()
  backend.once('POST /auth/logout').hang()
  // Resolves although the request hangs, so the local session must be cleared without waiting for
  // the service.
  await client.logout()
  expect([client.hasSession(), launch().hasSession()]).toEqual([false, false])
  await backend.waitForRequest('POST /auth/logout')
})

test('a sign-in succeeds with its tokens, whether or not the account can be read', async () => {
  const { backend, client, signIn, anna } = await testCloud()
  backend.once('GET /me').answer(503)
  expect(await signIn(anna)).toMatchObject({ email: anna.email })

  // A single 503 above still yields the account. This one lasts, so the account is null, yet the
  // tokens are kept and getMe works as soon as the fault is lifted.
  const fault = backend.always('GET /me').answer(503)
  expect(await client.register('vera@example.com', 'first-password', true)).toBeNull()
  fault()
  expect(await client.getMe()).toMatchObject({ email: 'vera@example.com' })
})

test.each(['POST /auth/login', 'GET /me'] as const)(
  'a sign-in that is given up during %s leaves the session that there was',
  async (route) => {
    const { backend, client, signIn, anna, boris, onBeforeAuthChange } = await signedInCloud()
    const held = backend.once(route).hold()
    const signedIn = signIn(boris)
    await held.arrived
    client.cancelSignIn()
    held.release()

    await expect(signedIn).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
    // The new tokens must not replace the old ones before the account has been read, or giving up
    // at GET /me would come too late to keep Anna signed in.
    expect(onBeforeAuthChange).not.toHaveBeenCalled()
    expect(await client.getMe()).toMatchObject({ email: anna.email })
    // Polled because the tokens that Boris no longer needs are revoked in the background, after
    // the sign-in has rejected.
    await expect.poll(() => backend.sessionCount(boris)).toBe(0)
  },
)

// Each is sent with status 200, so only the check of the body can reject it. An empty refresh
// token and a token that is a number count as missing.
test.each([
  undefined,
  'null',
  { ok: true },
  { token: 'a.b.c', refreshToken: '' },
  { token: 7, refreshToken: 'r' },
])('changes nothing for a successful answer that holds no token pair: %j', async (body) => {
  const { backend, client, signIn, anna, boris, storedToken, onBeforeAuthChange } =
    await signedInCloud()
  const stored = await storedToken()
  backend.once('POST /auth/login').answer(200, body)
  await expect(signIn(boris)).rejects.toThrow('no tokens')
  backend.expireAccessTokens()
  // A refresh must apply the same check before it stores anything. Otherwise the good token in the
  // file would be overwritten and the last getMe would fail.
  backend.once('POST /auth/refresh').answer(200, body)
  await expect(client.getMe()).rejects.toThrow('no tokens')

  expect(await storedToken()).toEqual(stored)
  expect(onBeforeAuthChange).not.toHaveBeenCalled()
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

// Three ways to hold no id: no payload at all, a sub that is a number, and a payload that is not
// base64. The id must then be null, not Anna's from before.
test.each(['opaque', `x.${btoa('{"sub":7}')}.y`, 'x.%%%.y'])(
  "does not keep the last account's id for the access token %s",
  async (token) => {
    const { backend, client, launch, signIn, boris } = await signedInCloud()
    backend.once('POST /auth/login').answer(200, { token, refreshToken: 'r'.repeat(40) })
    backend.once('GET /me').answer(200, {})
    await signIn(boris)
    expect([client.currentUserId(), launch().currentUserId()]).toEqual([null, null])
  },
)

describe('when the new refresh token cannot be stored', () => {
  const failWrites = () => vi.spyOn(fs, 'renameSync').mockImplementation(failWith('ENOSPC'))
  const loseEncryption = ({ secrets }: TestCloud) =>
    vi.spyOn(secrets, 'isAvailable').mockReturnValue(false)

  test.each([
    ['a failed write', failWrites],
    ['lost encryption', loseEncryption],
  ])('after %s, the sign-in lasts for this run and the last account is gone', async (_, spoil) => {
    const cloud = await signedInCloud()
    const { backend, client, launch, signIn, boris, userDataDir } = cloud
    spoil(cloud)
    expect(await signIn(boris)).toMatchObject({ email: boris.email })
    // Twice, because each refresh rotates the token. The second round succeeds only if the token
    // from the first was kept in memory, as the file has none.
    for (let refresh = 0; refresh < 2; refresh += 1) {
      backend.expireAccessTokens()
      expect(await client.restore()).toMatchObject({ email: boris.email })
    }
    expect(client.currentUserId()).toBe(boris.id)
    // Anna's token must go even though the new one could not take its place, or the next launch
    // would sign her in again. No half-written file may stay either.
    expect(fs.readdirSync(userDataDir)).toEqual([])
    expect(await launch().restore()).toBeNull()
  })

  test('an old token that cannot be removed is never sent', async () => {
    const { backend, client, signIn, boris } = await signedInCloud()
    // With both calls failing, Anna's token stays in the file after Boris has signed in.
    const faults = [failWrites(), vi.spyOn(fs, 'rmSync').mockImplementation(failWith('EPERM'))]
    await signIn(boris)
    for (const fault of faults) fault.mockRestore()

    backend.expireAccessTokens()
    // The refresh must use the token in memory. Had it read the file, the answer would name Anna.
    expect(await client.getMe()).toMatchObject({ email: boris.email })
  })
})

describe('when Boris signs in while work of Anna is under way', () => {
  // Looks in three places: the running client, the id that a new launch finds in the file, and a
  // full restore with the stored token.
  async function expectBorisUntouched({ client, launch, boris, onLoggedOut }: TestCloud) {
    expect(await client.getMe()).toMatchObject({ email: boris.email })
    expect(launch().currentUserId()).toBe(boris.id)
    expect(await launch().restore()).toMatchObject({ email: boris.email })
    expect(onLoggedOut).not.toHaveBeenCalled()
  }

  test.each([
    ['a success', undefined],
    ['a 401', 401],
  ])('%s is dropped, and her request is not repeated', async (_, status) => {
    const cloud = await signedInCloud()
    const { backend, client } = cloud
    const held = backend.once('DELETE /auth/account').hold()
    const deletion = client.deleteAccount()
    await held.arrived
    await cloud.signIn(cloud.boris)
    held.release(status)

    await expect(deletion).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
    expect(backend.requests('DELETE /auth/account')).toHaveLength(1)
    // A 401 normally leads to a refresh and a repeat. Here either would run with the session of
    // Boris, and the repeat would delete his account.
    expect(backend.requests('POST /auth/refresh')).toEqual([])
    await expectBorisUntouched(cloud)
  })

  test.each([
    ['her new tokens are revoked', undefined, 0],
    ['a refusal signs nobody out', 401, 1],
  ])('he does not wait for her refresh, and %s', async (_, status, sessionsLeft) => {
    const cloud = await signedInCloud()
    const { backend, client } = cloud
    backend.expireAccessTokens()
    const held = backend.once('POST /auth/refresh').hold()
    const request = client.listTemplates()
    await held.arrived
    await cloud.signIn(cloud.boris)
    backend.expireAccessTokens()
    // Would hang if he joined the pending refresh, which is still held. That one belongs to an
    // epoch that is over, so a new one starts for him.
    await client.getMe()
    held.release(status)

    await expect(request).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
    // On success the service has issued her new tokens, which are revoked in the background,
    // leaving 0 sessions. After the 401 there is nothing to revoke, and her session on the service
    // stays at 1.
    await expect.poll(() => backend.sessionCount(cloud.anna)).toBe(sessionsLeft)
    await expectBorisUntouched(cloud)
  })

  test.each<[string, (cloud: TestCloud) => Promise<unknown>]>([
    ['refresh', ({ client }) => expect(client.getMe()).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)],
    ['sign-out', ({ client }) => client.logout()],
  ])('her %s does not send the token that its slow read finds', async (_, act) => {
    const cloud = await signedInCloud()
    const { backend } = cloud
    vi.spyOn(cloud.secrets, 'decrypt').mockImplementationOnce(failWith('locked'))
    // The first read fails, and Boris signs in during the wait before the next. That read finds
    // his token, so the epoch has to be checked after the read and before the token is sent.
    cloud.wait.mockImplementationOnce(() => cloud.signIn(cloud.boris))
    backend.expireAccessTokens()
    await act(cloud)

    expect(backend.requests('POST /auth/refresh')).toEqual([])
    expect(backend.requests('POST /auth/logout')).toEqual([])
    await expectBorisUntouched(cloud)
  })
})
