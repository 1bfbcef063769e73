/*
 * Drives the updater with scripted native events and fake time, then compares the statuses it
 * emits and the steps it takes. `setUp` builds one updater on a packaged Mac with nothing being
 * recorded, and tests override just what they are about. Events go in through `report`, requests
 * through the updater's methods, and the effects land in `steps`. That array is shared by the
 * scripted updates and the two quit callbacks, so an expectation on it also fixes the order
 * between them.
 */
import type { UpdaterStatus } from '@kelo/shared-types'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { createScriptedUpdates } from '../../../test/support/shell/scriptedUpdates.ts'
import { createGeneration } from '../../shared/generation.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import { createTranslator } from '../texts/translator.ts'
import type { UpdateArtifactVerifier } from './artifactVerifier.ts'
import { createUpdater, type UpdaterDeps } from './updater.ts'

const DAY = 24 * 60 * MINUTE_MS
const version = '1.2.0'
const INFO = { version, files: [{ url: 'Kelo-1.2.0-x64-setup.exe' }] }

function setUp(overrides: Partial<UpdaterDeps> = {}, executablePath?: string) {
  const { updates, calls, report } = createScriptedUpdates(executablePath)
  const { desktop, user } = createScriptedDesktop()
  const emitted: UpdaterStatus[] = []
  // The same array, not a copy: what the scripted updates record and what the quit callbacks push
  // below end up in one sequence.
  const steps: string[] = calls
  const verifyArtifact = vi.fn<UpdateArtifactVerifier>(async () => ({ ok: true }))
  const updater = createUpdater({
    updates,
    platform: 'darwin',
    isPackaged: true,
    dialogs: desktop.dialogs,
    t: createTranslator().t,
    emit: (status) => emitted.push(status),
    verifyArtifact,
    recordingPhase: () => 'idle',
    // The inner function answers whether the recording known at the time of the call is still the
    // latest one. Here no new recording ever begins.
    untilNextRecording: () => () => true,
    prepareQuitForUpdate: (discard) => steps.push(discard ? 'prepare and discard' : 'prepare'),
    armUpdateQuitTimers: () => steps.push('arm'),
    ...overrides,
  })

  // Takes the updater to `ready` by the regular path. `downloadUpdate` has to come between the two
  // events, because it pins the offer that an install later verifies; without it there would be
  // nothing pinned to give the file path to.
  function download(info = INFO): void {
    report('available', info)
    updater.downloadUpdate()
    report('downloaded', { ...info, downloadedFile: `/cache/${info.version}` })
    // Emptied in place, as the scripted updates hold on to this very array. Tests then see only
    // the steps that follow the download.
    steps.length = 0
  }

  // Counts over the whole test; unlike `steps`, it is not reset by `download`.
  const asked = () => user.seen().dialogs.length
  return { updater, report, download, steps, emitted, user, asked, verifyArtifact }
}

// Fake timers replace the clock behind `Date.now` too, so waiting periods and `blockedSince` can
// be compared to the millisecond.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('checks', () => {
  test('run 30 s after the start and then every 24 hours, until the stop', () => {
    const { updater, steps } = setUp()
    updater.start()

    // The elapsed time runs 29,999 ms, 30,000 ms, one day less 1 ms, one day, two days. The second
    // check thus comes a day after the start, not a day after the first check.
    const counts = [29_999, 1, DAY - 30_001, 1, DAY].map((ms) => {
      vi.advanceTimersByTime(ms)
      return steps.length
    })
    updater.stop()

    expect(counts).toEqual([0, 1, 1, 2, 3])
    // Neither the first delay nor the daily repetition may outlive `stop`.
    expect(vi.getTimerCount()).toBe(0)
  })

  test('run on focus no sooner than 5 minutes after any check, and not over a download', () => {
    const { updater, steps, download, report } = setUp()
    // Empties the steps before time moves on. The updater is never started here, so no timed check
    // can mix with the one on focus.
    const checksOnFocusAfter = (ms: number) => {
      steps.length = 0
      vi.advanceTimersByTime(ms)
      updater.checkForUpdatesOnForeground()
      return steps.includes('check')
    }

    // The waits add up: after the check at 0 come 1,000 ms and 299,999 ms, both too soon, and then
    // exactly 300,000 ms, which is enough.
    expect([0, 1000, 5 * MINUTE_MS - 1001, 1].map(checksOnFocusAfter)).toEqual([
      true,
      false,
      false,
      true,
    ])
    // The last check on focus is 8 minutes old by the end of this step, but the requested one only
    // 4, and the later of the two counts.
    vi.advanceTimersByTime(4 * MINUTE_MS)
    updater.checkForUpdates()
    expect(checksOnFocusAfter(4 * MINUTE_MS)).toBe(false)

    download()
    // A day is far beyond the 5 minutes, so it is the `ready` state that holds the check back. The
    // failure below replaces that state and lets a check through at once.
    expect(checksOnFocusAfter(DAY)).toBe(false)
    report('failed', new Error('disk full'))
    expect(checksOnFocusAfter(0)).toBe(true)
  })

  test('leave a finished download alone, and an offer in place when the feed cannot be read', () => {
    const { updater, steps, download, report } = setUp()
    updater.start()
    report('available', INFO)
    // The event alone overwrites the offer with `checking`. The failure then finds the remembered
    // offer and shows it again instead of an error.
    report('checking')
    report('failed', new Error('getaddrinfo ENOTFOUND'))
    expect(updater.getStatus()).toEqual({ state: 'available', version })

    download()
    // Covers the timed checks as well as the requested one: the updater has been started, and two
    // days would bring several.
    vi.advanceTimersByTime(2 * DAY)
    updater.checkForUpdates()
    expect([updater.getStatus(), steps]).toEqual([{ state: 'ready', version }, []])
    updater.stop()
  })

  test('never run in an unpackaged build', () => {
    const { updater, steps } = setUp({ isPackaged: false })

    updater.start()
    updater.checkForUpdates()
    updater.checkForUpdatesOnForeground()
    // Runs past the first delay and the daily interval, so a timer set by `start` in spite of the
    // build would show.
    vi.advanceTimersByTime(2 * DAY)

    expect(steps).toEqual([])
  })
})

describe('the status', () => {
  test('follows a download, which two quick requests start once', () => {
    const { updater, report, steps, emitted } = setUp()

    // Comes before there is an offer, so it must neither start a download nor emit a status, which
    // the lists below confirm.
    updater.downloadUpdate()
    report('checking')
    report('available', INFO)
    updater.downloadUpdate()
    // Refused because the first request has already moved the status to `downloading`, before any
    // progress has been reported.
    updater.downloadUpdate()
    report('progress', 42.7)
    report('downloaded', INFO)

    expect(steps).toEqual(['download'])
    // Strict equality also rejects keys that are present but undefined, such as a `version` on the
    // `checking` status. The progress of 42.7 is rounded to 43.
    expect(emitted).toStrictEqual([
      { state: 'checking' },
      { state: 'available', version },
      { state: 'downloading', version, progressPct: 0 },
      { state: 'downloading', version, progressPct: 43 },
      { state: 'ready', version },
    ])
  })

  // No offer is known in these cases, so a failed check ends in an error. A signature error is
  // recognised by its message in any case of letters, or by its code even when the message is
  // empty. The last row fails outside a check.
  test.each([
    ['checking', { message: 'getaddrinfo ENOTFOUND' }, 'other'],
    ['checking', { message: 'Could not get Code Signature for running application' }, 'signature'],
    ['checking', { code: 'ERR_UPDATER_INVALID_SIGNATURE' }, 'signature'],
    ['notAvailable', { message: 'disk full' }, 'other'],
  ] as const)('after %s and the error %j shows the error %s', (event, fields, errorKind) => {
    const { updater, report } = setUp()

    report(event)
    report('failed', Object.assign(new Error(), fields))

    expect(updater.getStatus()).toEqual({ state: 'error', errorKind })
  })

  // The third path contains `/Volumes/` but does not begin with it, and the fourth begins with it
  // on a system where that means nothing. Both stay available.
  test.each([
    ['darwin', '/private/var/AppTranslocation/1/d/Kelo.app', 'blocked', ['move']],
    ['darwin', '/Volumes/Kelo/Kelo.app', 'blocked', ['move']],
    ['darwin', '/Applications/Volumes/Kelo.app', 'available', []],
    ['win32', '/Volumes/Kelo/Kelo.exe', 'available', []],
  ] as const)('on %s, an update for %s is %s', (platform, executablePath, state, moves) => {
    const { updater, report, steps } = setUp({ platform }, executablePath)
    report('available', INFO)

    // The first move is refused because of the recording and the second goes through, so a blocked
    // update yields one `move`. An available one yields none, as moving needs the state `blocked`.
    updater.setRecordingBusy(true)
    updater.moveToApplications()
    updater.clearAllBusy()
    updater.moveToApplications()

    expect([updater.getStatus(), steps]).toEqual([{ state, version }, moves])
  })
})

describe('a busy page', () => {
  test.each(['setRecordingBusy', 'setImportBusy'] as const)('%s cancels a download', (setBusy) => {
    const { updater, report, steps } = setUp()
    report('available', INFO)
    updater.downloadUpdate()

    // Clearing a flag that was not set must not cancel. The next call does, and the `cancelled`
    // event then brings the offer back.
    updater[setBusy](false)
    updater[setBusy](true)
    report('cancelled')
    // Refused while the page is busy. Setting the flag once more finds no download to cancel,
    // which is why `cancel` appears once.
    updater.downloadUpdate()
    updater[setBusy](true)
    updater[setBusy](false)

    expect(steps).toEqual(['download', 'cancel'])
    expect(updater.getStatus()).toStrictEqual({ state: 'available', version })
  })

  test('is named as the reason since the first refusal, for as long as it lasts', () => {
    const { updater, report, emitted } = setUp()
    report('available', INFO)
    // Taken before the clock moves on by a minute, so a reason that restarted its time at the
    // second refusal would be noticed.
    const since = Date.now()

    // Being busy shows nothing by itself; the reason appears with the first request that is
    // refused.
    updater.setRecordingBusy(true)
    updater.downloadUpdate()
    vi.advanceTimersByTime(MINUTE_MS)
    updater.setImportBusy(true)
    updater.downloadUpdate()
    updater.setRecordingBusy(false)
    // Repeats a flag that is already set, and no further status is expected from it.
    updater.setImportBusy(true)
    report('checking')
    updater.setImportBusy(false)

    // Leaves out the first status, the plain offer. The reason is kept across the change to
    // `checking` and goes when the last flag is cleared.
    expect(emitted.slice(1).map((s) => [s.state, s.blockedKind, s.blockedSince])).toEqual([
      ['available', 'recordingBusy', since],
      ['available', 'both', since],
      ['available', 'both', since],
      ['available', 'importBusy', since],
      ['checking', 'importBusy', since],
      ['checking', undefined, undefined],
    ])
  })
})

describe('an install', () => {
  test('with nothing at risk hands over once, and again only after that has failed', async () => {
    const { updater, download, report, steps, asked, verifyArtifact } = setUp()
    // Before a download there is nothing to install, so the request passes without a step or an
    // error.
    await updater.installUpdate()
    expect(steps).toEqual([])
    download()

    await updater.installUpdate()
    // Does nothing, since the first hand-over is still pending. The failure reported below settles
    // it and makes an install possible again.
    await updater.installUpdate()

    expect(steps).toEqual(['prepare', 'arm', 'install'])
    // On a Mac the artifact verifier is not called.
    expect([asked(), verifyArtifact.mock.calls.length]).toEqual([0, 0])
    expect(updater.isNativeInstallPending()).toBe(true)
    report('failed', new Error('the installer did not start'))
    download()
    await updater.installUpdate()
    expect(steps).toContain('install')
  })

  // Either sign is enough to ask: a phase other than idle while the page reports nothing, or a
  // busy page while the phase is idle.
  test.each([
    ['recording', false],
    ['processing', false],
    ['idle', true],
  ])('in the phase %s (busy: %s) asks first, and stays ready on a no', async (phase, busy) => {
    const { updater, download, steps, user, asked } = setUp({ recordingPhase: () => phase })
    download()
    updater.setRecordingBusy(busy)

    // A dialog that fails must reject the request and leave no trace, so that the next request
    // asks again.
    user.willAnswer('confirm', { fail: 'no dialog' })
    await expect(updater.installUpdate()).rejects.toThrow('no dialog')
    await updater.installUpdate()
    expect([updater.getStatus(), steps]).toEqual([{ state: 'ready', version }, []])

    user.willAnswer('confirm', true)
    await Promise.all([updater.installUpdate(), updater.installUpdate()])
    // Three dialogs: the one that failed, the one that was not agreed to, and a single one shared
    // by the two simultaneous requests.
    expect([asked(), steps]).toEqual([3, ['prepare and discard', 'arm', 'install']])
  })

  test('is held back by an import, also by one that begins while the user is asked', async () => {
    const { updater, download, steps, user, asked } = setUp()
    download()
    updater.setRecordingBusy(true)

    updater.setImportBusy(true)
    await updater.installUpdate()
    // Both flags are set, yet the import alone is named: a recording can be discarded with the
    // user's consent, an import is not even asked about. Once it ends, no reason remains although
    // the recording goes on.
    expect([asked(), updater.getStatus().blockedKind]).toEqual([0, 'importBusy'])
    updater.setImportBusy(false)
    expect(updater.getStatus()).toStrictEqual({ state: 'ready', version })

    user.willAnswer('confirm', true)
    // Not awaited, so that the import begins while the question is open. The flag has to be looked
    // at again after the answer.
    const request = updater.installUpdate()
    updater.setImportBusy(true)
    await request
    expect([asked(), steps]).toEqual([1, []])
    expect(updater.getStatus()).toMatchObject({ state: 'ready', blockedKind: 'importBusy' })
  })

  test('quits once a Mac has prepared it, unless something has begun since', async () => {
    const recordings = createGeneration()
    let phase = 'recording'
    const { updater, download, user } = setUp({
      recordingPhase: () => phase,
      untilNextRecording: recordings.current,
    })
    download()
    user.willAnswer('confirm', true)
    await updater.installUpdate()

    // The page has yet to report that it has discarded the recording.
    expect(updater.mayStillQuit()).toBe(true)
    updater.setImportBusy(true)
    expect(updater.mayStillQuit()).toBe(false)
    updater.setImportBusy(false)
    // Now another recording has begun, to which that consent does not extend. Once the phase is
    // idle nothing can be lost, and the quit is allowed again.
    recordings.next()
    expect(updater.mayStillQuit()).toBe(false)
    phase = 'idle'
    expect(updater.mayStillQuit()).toBe(true)
    // With no hand-over pending there is nothing left to quit for.
    updater.markNativeInstallSettled()
    expect(updater.mayStillQuit()).toBe(false)
  })

  test('on Windows verifies what was asked for, not what the feed has offered since', async () => {
    const { updater, report, verifyArtifact } = setUp({ platform: 'win32' })
    report('available', INFO)
    updater.downloadUpdate()
    // Replaces the latest offer while 1.2.0 is being downloaded. The update pinned at the request
    // keeps its version and file name, and only the path is added.
    report('available', { version: '9.0.0', files: [{ url: 'other.exe' }] })
    report('downloaded', { ...INFO, downloadedFile: '/cache/setup.exe' })

    await updater.installUpdate()

    expect(verifyArtifact.mock.calls).toEqual([
      [{ version, filename: 'Kelo-1.2.0-x64-setup.exe', filePath: '/cache/setup.exe' }],
    ])
  })

  test('on Windows does not hand over a download that replaced the verified one', async () => {
    const { updater, download, steps } = setUp({ platform: 'win32' })
    download()

    const request = updater.installUpdate()
    // Arrives while the first file is being verified. The approval belongs to 1.2.0, but by now
    // 9.0.0 is pinned.
    download({ version: '9.0.0', files: [{ url: 'other.exe' }] })
    await request

    expect(steps).toEqual([])
  })

  test.each(['was never requested', 'cannot be checked'])(
    'on Windows refuses a download that %s',
    async (fault) => {
      const { updater, download, report, steps, verifyArtifact } = setUp({ platform: 'win32' })
      if (fault === 'cannot be checked') {
        // A verifier that throws counts as a refusal, just like a download for which nothing was
        // pinned.
        verifyArtifact.mockRejectedValue(new Error('out of memory'))
        download()
      } else report('downloaded', { ...INFO, downloadedFile: '/cache/setup.exe' })

      await updater.installUpdate()

      expect([updater.getStatus(), steps]).toEqual([{ state: 'error', errorKind: 'signature' }, []])
    },
  )
})
