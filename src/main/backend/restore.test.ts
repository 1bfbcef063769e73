/*
 * Checks what the session check at launch reports and what it leaves behind. Each call of launch()
 * gives a client that shares the stored refresh token but holds no access token yet, so its
 * restore has to read the file first and refresh later. The tests hold an answer at a chosen
 * point, change the account, the file or the deadline meanwhile, and then let the answer go. A
 * second launch shows what the file holds afterwards.
 */
import { describe, expect, test, vi } from 'vitest'
import {
  failWith,
  signedInCloud,
  type TestCloud,
  testCloud,
} from '../../../test/support/backend/testCloud.ts'

test('asks nobody when the token is missing or unreadable', async () => {
  const { backend, client, launch, signIn, anna, secrets } = await testCloud()
  expect(await client.restore()).toBeNull()
  expect(backend.requests()).toEqual([])

  await signIn(anna)
  const asked = backend.requests().length
  vi.spyOn(secrets, 'decrypt').mockImplementation(failWith('locked'))
  expect(await launch().restore()).toBe('unavailable')
  expect(backend.requests()).toHaveLength(asked)

  // This client still has its access token in memory, so restore skips the locked store. Once that
  // token has expired, the refresh needs the file, and the outcome changes to "unavailable".
  expect(await client.restore()).toMatchObject({ email: anna.email })
  backend.expireAccessTokens()
  expect(await client.restore()).toBe('unavailable')
})

test('clears a dead session without a sign-out event', async () => {
  const { backend, launch, anna, onLoggedOut, onBeforeAuthChange } = await signedInCloud()
  backend.revokeSessions(anna)
  expect(await launch().restore()).toBeNull()

  expect(launch().hasSession()).toBe(false)
  // After the refusal the file is read again, but it holds the same token, and presenting that
  // twice would be pointless. Hence one request, not two.
  expect(backend.requests('POST /auth/refresh')).toHaveLength(1)
  expect(onBeforeAuthChange).toHaveBeenCalledOnce()
  expect(onLoggedOut).not.toHaveBeenCalled()
})

// Null means unconfirmed here, not signed out. The empty 200 gets as far as the schema check and
// fails there. The second launch succeeds only because the token stayed in the file.
test.each<[string, (backend: TestCloud['backend']) => unknown]>([
  ['a lost network', (backend) => backend.once('GET /me').reset()],
  ['an empty answer', (backend) => backend.once('GET /me').answer(200)],
  ['a refresh answered 503', (backend) => backend.once('POST /auth/refresh').answer(503)],
])('confirms nobody after %s, and succeeds the next time', async (_, spoil) => {
  const { backend, launch, anna } = await signedInCloud()
  spoil(backend)
  expect(await launch().restore()).toBeNull()
  expect(await launch().restore()).toMatchObject({ email: anna.email })
})

test('does not present a token that another request has spent since it was read', async () => {
  const { backend, launch, anna } = await signedInCloud()
  const client = launch()
  const held = backend.once('GET /me').hold()
  const restored = client.restore()
  await held.arrived
  // Spends the token that restore has read and stores its successor. The preset is then no longer
  // the latest, so the refresh of restore must read the file; a second use of the old token would
  // revoke the whole session.
  await client.getModels()
  backend.expireAccessTokens()
  held.release()

  expect(await restored).toMatchObject({ email: anna.email })
  expect(backend.sessionCount(anna)).toBe(1)
})

test('tries the token that the file holds by now when its own is refused', async () => {
  const { backend, launch, signIn, anna } = await signedInCloud()
  const held = backend.once('POST /auth/refresh').hold()
  const restored = launch().restore()
  await held.arrived
  // Another client writes a newer token to the shared file. The epoch of the restoring client goes
  // on, so after the 401 it may read the file again, find a different token and present that: two
  // refreshes in all.
  await signIn(anna, launch())
  held.release(401)

  expect(await restored).toMatchObject({ email: anna.email })
  expect(backend.requests('POST /auth/refresh')).toHaveLength(2)
})

test.each(['GET /me', 'POST /auth/refresh'] as const)(
  'leaves alone an account that signs in before %s is refused',
  async (route) => {
    const { backend, launch, signIn, boris, storedToken } = await signedInCloud()
    const client = launch()
    const held = backend.once(route).hold()
    const restored = client.restore()
    await held.arrived
    await signIn(boris, client)
    // Counted after Boris has signed in, so a repeat of the old request, a refresh or a sign-out
    // caused by the late 401 would show up as an extra request.
    const [stored, asked] = [await storedToken(), backend.requests().length]
    held.release(401)

    expect(await restored).toBeNull()
    expect(backend.requests()).toHaveLength(asked)
    expect([client.currentUserId(), await storedToken()]).toEqual([boris.id, stored])
  },
)

describe('at its deadline', () => {
  /** Gives the function that makes the next deadline pass. */
  function controlDeadline() {
    const deadline = new AbortController()
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(deadline.signal)
    // The name matters: outcomeOfFailure recognises a deadline by "TimeoutError", the name that a
    // real AbortSignal.timeout gives its reason.
    return () => deadline.abort(new DOMException('Too late', 'TimeoutError'))
  }

  test('gives up on a service that never answers', async () => {
    const { backend, launch } = await signedInCloud()
    backend.always('GET /me').hang()
    expect(await launch().restore(10)).toBe('timeout')
    expect(launch().hasSession()).toBe(true)
  })

  test('leaves the refresh that it started, whose late answer holds the next token', async () => {
    const { backend, launch, anna } = await signedInCloud()
    // Must come before restore, which asks for its signal before it sends anything. The refresh
    // asks for one later and gets a real limit, so passing this deadline does not abort it.
    const passDeadline = controlDeadline()
    const client = launch()
    const held = backend.once('POST /auth/refresh').hold()
    const restored = client.restore(8000)
    await held.arrived
    passDeadline()

    expect(await restored).toBe('timeout')
    // Joins the refresh that is still pending on the same client, so the late answer serves this
    // call.
    const again = client.restore()
    held.release()
    expect(await again).toMatchObject({ email: anna.email })
  })

  test('leaves a refresh that it only joined, which goes on', async () => {
    const { backend, launch } = await signedInCloud()
    const client = launch()
    const held = backend.once('POST /auth/refresh').hold()
    const models = client.getModels()
    await held.arrived
    // Only now, because the refresh of getModels has already asked for its own time limit and
    // would otherwise have taken this signal.
    const passDeadline = controlDeadline()
    const fetched = vi.spyOn(globalThis, 'fetch')
    const restored = client.restore(8000)
    // Waits until the service has answered the request of restore itself. Before that, the
    // deadline would abort that request, and the wait for the joined refresh would go untested.
    await expect.poll(() => fetched).toHaveResolved()
    passDeadline()

    expect(await restored).toBe('timeout')
    held.release()
    expect(await models).toEqual(backend.agent.models)
  })

  test('does not wait for a second read of the token file', async () => {
    const { backend, launch, secrets, wait } = await signedInCloud()
    const passDeadline = controlDeadline()
    const held = backend.once('POST /auth/refresh').hold()
    const restored = launch().restore(8000)
    await held.arrived
    vi.spyOn(secrets, 'decrypt').mockImplementation(failWith('locked'))
    // The client waits after a failed read of the secret store. The deadline passes at that
    // moment, and the promise never settles, since passDeadline ignores the resolver it is given.
    // Only the race in restoreSession can end this call.
    wait.mockImplementation(() => new Promise(passDeadline))
    held.release(401)

    expect(await restored).toBe('timeout')
  })
})
