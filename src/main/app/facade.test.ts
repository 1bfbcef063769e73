/*
 * Joins the real lifecycle, quit guard and facade to see what a quit does with a usage event that
 * is still waiting. The recording phase decides whether the guard lets a quit pass, and the update
 * flag whether the event is sent.
 */
import { expect, test, vi } from 'vitest'
import { cloudFacade } from '../../../test/support/facade/testFacade.ts'
import { createLifecycle } from '../shell/browser/lifecycle.ts'
import { stopFacadeAtQuit } from './facade.ts'
import { installQuitGuard } from './quitGuard.ts'

/** A facade with one usage event waiting, behind the real quit guard. */
async function aboutToQuit() {
  const { kelo, api, backend, base, scratch } = await cloudFacade()
  const { lifecycle, quit } = createLifecycle({
    launch: { argv: [], workingDirectory: '' },
    lockFolder: () => scratch('lock'),
    becomeReady: async () => {},
    closeWindows: () => true,
    unloadPage: async () => {},
    cleanUp() {},
    exit() {},
  })
  // Idle unless a test says otherwise, so a quit normally goes ahead.
  const recordingPhase = vi.fn(() => 'idle')
  const quitGuard = installQuitGuard({
    lifecycle,
    dialogs: { confirm: async () => false },
    t: base.translator.t,
    recordingPhase,
    untilNextRecording: () => () => true,
    discardRecording() {},
  })
  stopFacadeAtQuit({ shell: { lifecycle }, quitGuard }, kelo)
  await api.trackEvent('auth_restore_timeout')
  return { quit, quitGuard, recordingPhase, backend, hasPending: () => kelo.analytics.hasPending() }
}

test('the waiting usage events leave with the quit that goes ahead, and do not hold it up', async () => {
  const { quit, recordingPhase, backend, hasPending } = await aboutToQuit()

  recordingPhase.mockReturnValueOnce('recording')
  // The array is evaluated from left to right, so `hasPending` is read after the quit was tried.
  // The refused quit leaves the event waiting, and the allowed one takes it at once.
  expect([quit(), hasPending()]).toEqual([false, true])
  expect([quit(), hasPending()]).toEqual([true, false])

  // Polled, because the quit does not wait for the request to arrive.
  await expect.poll(backend.events).toMatchObject([{ name: 'auth_restore_timeout' }])
})

test('the quit for an update sends nothing', async () => {
  const { quit, quitGuard, hasPending } = await aboutToQuit()
  quitGuard.setUpdateQuitApproved(true)
  // The quit goes ahead, yet the event is still pending.
  expect([quit(), hasPending()]).toEqual([true, true])
})
