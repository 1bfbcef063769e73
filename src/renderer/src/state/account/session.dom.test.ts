/*
 * Tests how a launch restores the account: the timed retries, the session flag and the races
 * between probes and the user's decisions. Timers are faked, so minutes pass at once, and answers
 * are held back where their order matters. The number of getAuth calls shows how many chains of
 * retries are alive.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { anAccount, someSettings } from '../../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { startApp } from '../../../../../test/support/page/startApp.tsx'
import { gateOf } from '../window/gate.ts'

type App = Awaited<ReturnType<typeof startApp>>

const notAGuest = { getSettings: async () => someSettings({ authSkipped: false }) }
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

// Only the two timer functions that the retries use are faked; the rest of the clock stays real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

test('asks again after 4, 15 and 45 seconds, and then only when the network returns', async () => {
  vi.spyOn(pageObjects.keloAccount, 'hasSession').mockResolvedValue(true)
  const { kelo, state } = await startApp({ api: notAGuest })
  expect(state()).toMatchObject({ auth: null, offlineSignedIn: true })

  // Each wait starts after the previous answer, so the attempts fall at 4, 19 and 64 seconds. The
  // last millisecond is waited for separately, to show that none comes early.
  for (const [earlier, seconds] of [4, 15, 45].entries()) {
    await wait(seconds - 0.001)
    expect(kelo.getAuth).toHaveBeenCalledTimes(earlier + 1)
    await wait(0.001)
  }
  await wait(600)
  expect(kelo.getAuth).toHaveBeenCalledTimes(4)

  kelo.getAuth.mockResolvedValue(anAccount())
  window.dispatchEvent(new Event('online'))
  await wait(0)
  expect(state()).toMatchObject({ auth: anAccount(), offlineSignedIn: false })
  // The account is known by now, so a return of the network asks nothing and the count stays at 5.
  window.dispatchEvent(new Event('online'))
  await wait(600)
  expect(kelo.getAuth).toHaveBeenCalledTimes(5)
})

test('an offline start waits for the session flag instead of showing the sign-in', async () => {
  const flag = lateAnswers(vi.spyOn(pageObjects.keloAccount, 'hasSession'))
  const { state, actions } = await startApp({ api: notAGuest })
  expect(gateOf(state())).toBe('launch')

  // Request 0 comes from start itself, request 1 from the probe once getAuth has answered. The
  // newer one is answered first, and the older false must not overwrite it.
  await flag.answer(1, true)
  await flag.answer(0, false)
  expect(gateOf(state())).toBeNull()

  actions.requestSignIn()
  expect(gateOf(state())).toBe('signIn')
  expect(state().loginIntent).toEqual({ mode: 'login' })
})

test('a probe that a manual retry overtakes applies its answer, but one chain goes on', async () => {
  const { kelo, state, actions } = await startApp({ api: notAGuest })
  const probes = lateAnswers(kelo.getAuth)
  await wait(4)
  void actions.retryAuthRestore()

  await probes.answer(0, 'unavailable')
  expect(gateOf(state())).toBe('restoreError')
  await probes.answer(1, 'unavailable')
  // The calls are the launch, the probe at 4 seconds, the manual retry and that retry's first
  // repeat, which stays unanswered. If the overtaken probe had scheduled one as well, there would
  // be 5.
  await wait(60)
  expect(kelo.getAuth).toHaveBeenCalledTimes(4)

  await probes.answer(2, null)
  expect(gateOf(state())).toBe('signIn')
})

// The failure skips the scheduling, but authChecked is set in a finally block.
test('a probe that fails still ends the launch, and is not repeated', async () => {
  const { kelo, state } = await startApp({ api: { getAuth: () => Promise.reject(new Error('x')) } })
  await wait(600)
  expect(state().loaded).toBe(true)
  expect(kelo.getAuth).toHaveBeenCalledOnce()
})

// Different guards are at work: the deletion relies on the epoch, the guest choice on
// launchRetryDone, and the teardown on the lifetime.
test.each<[string, (app: App) => unknown]>([
  ['a sign-out', ({ actions }) => actions.logout()],
  ['a forced sign-out', () => push('kelo:authLoggedOut')],
  ['the deletion of the account', ({ actions }) => actions.deleteAccount()],
  ['the guest choice', ({ actions }) => actions.skipAuth()],
  ['the teardown', ({ stop }) => stop()],
])('no late probe signs in after %s', async (_, decide) => {
  const app = await startApp({ api: notAGuest })
  const probes = lateAnswers(app.kelo.getAuth)
  // Fires the first repeat, whose answer is then held until the decision has been made.
  await wait(4)

  await decide(app)
  await probes.answer(0, anAccount())
  expect(app.state().auth).toBeNull()
})
