/*
 * Takes updates from check to install against a local feed or a scripted updater, and puts
 * recordings and imports in their way. The state goes from checking through available and
 * downloading to ready, and falls back to available when work interrupts the download. Some tests
 * run a page without its interface and report the busy states themselves, others use the real
 * page. The installer is not run: the host records the calls to the updater, and the tests read
 * that list.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
import type { PageObjects } from '../../../src/shared/api/index.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { installerName, startUpdateFeed, type UpdateFeed } from '../../support/updateFeed/feed.ts'
import { settingsDialog } from '../settings/dialog.ts'
import { withoutUi } from '../support/barePage.ts'
import { mainScreen } from '../support/controls.ts'
import { importFile } from '../support/imports.ts'
import type { Installation } from '../support/kelo.ts'
import { seedMeeting } from '../support/meetings.ts'
import { recordingScreen, recordUntil, startRecording } from '../support/recording.ts'
import { test as base, expect } from '../support/test.ts'

/**
 * What stands before use runs ahead of the test and what follows it runs afterwards, so each test
 * that asks for a feed gets its own and has it closed.
 */
const test = base.extend<{ feed: UpdateFeed }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern.
  async feed({}, use) {
    const feed = await startUpdateFeed()
    await use(feed)
    await feed.close()
  },
})

const version = '99.0.0'

/** The states and the recording commands that are pushed to the page, without repeats. */
async function listenForPushes(page: Page) {
  // The array lives in the page and the handle points to it, so each call of the returned function
  // copies what has arrived so far. A reload ends that array, and the listening has to begin
  // again.
  const pushes = await page.evaluateHandle(() => {
    const { keloUpdater, keloCapture } = window as Window & PageObjects
    const received: string[] = []
    // Repeated reports of one state, as during a download, are kept as a single entry, which lets
    // the tests compare whole sequences.
    keloUpdater.onStatus(({ state }) => received.at(-1) !== state && received.push(state))
    keloCapture.onTrayRequestStop(() => received.push('stop'))
    keloCapture.onTrayRequestCancel(() => received.push('cancel'))
    return received
  })
  return () => pushes.jsonValue()
}

function leaveTemporaryAudio(kelo: Installation): string {
  const folder = kelo.stoppedDir
  fs.mkdirSync(folder, { recursive: true })
  fs.writeFileSync(path.join(folder, 'recording.wav'), 'audio')
  return folder
}

test('on Windows a signed update waits for the recording and the import, then installs once', async ({
  kelo,
  page,
  feed,
}) => {
  await withoutUi(page)
  feed.publish({ version })
  const { host, bridge, exited } = await kelo.launch({
    platform: 'win32',
    isPackaged: true,
    updateFeed: { url: feed.url, publisherName: 'Kelo' },
    build: { updatePublicKeys: [feed.keys.publicKey] },
  })
  const updater = bridge.keloUpdater
  const status = () => updater.getStatus()
  let pushes = await listenForPushes(page)

  await host.ignoreForcedExit()
  // The check has to be admitted before the window gets the focus, since here it is the focus that
  // sets it off.
  await host.admitUpdateCheck()
  await host.raiseWindowEvent('focused')
  await expect.poll(status).toEqual({ state: 'available', version })

  await test.step('a recording cancels the download', async () => {
    // The stalled installer keeps the download open, so the recording is sure to begin in the
    // middle of it.
    feed.stallOnce(installerName(version))
    await updater.downloadUpdate()
    await expect.poll(() => feed.requests).toContain(installerName(version))
    await updater.setRecordingBusy(true)
    await expect.poll(pushes).toEqual(['checking', 'available', 'downloading', 'available'])
  })

  await test.step('a busy page holds it back, until that page is gone', async () => {
    await updater.setImportBusy(true)
    await updater.downloadUpdate()
    // The recording flag is still set from the step before, and with the import's flag the reason
    // becomes both.
    expect(await status()).toMatchObject({ blockedKind: 'both', blockedSince: expect.any(Number) })
    // Both flags belonged to the page that is now gone. If they outlived it, nothing would be left
    // to clear them and the update would be held back for good.
    await page.reload()
    await expect.poll(status).toEqual({ state: 'available', version })
    pushes = await listenForPushes(page)
    await updater.downloadUpdate()
    await expect.poll(pushes).toEqual(['downloading', 'ready'])

    // The same hold is tried on a finished download: it stays ready, but the install waits. The
    // crash of the page then lifts it as the reload did.
    await updater.setImportBusy(true)
    await updater.installUpdate()
    expect(await status()).toMatchObject({ state: 'ready', blockedKind: 'importBusy' })
    await host.crashPage()
  })

  await test.step('a recording makes the install ask', async () => {
    await bridge.keloCapture.reportRecordingStatus({ phase: 'recording', elapsedSec: 5 })
    await host.willAnswer('confirm', false)
    await updater.installUpdate()
    expect(await status()).toEqual({ state: 'ready', version })
    expect(await host.updaterCalls()).toEqual([])

    await host.willAnswer('confirm', true)
    // Two requests at once must share one question and one install. With the refusal above that
    // makes two dialogs in all.
    await Promise.all([updater.installUpdate(), updater.installUpdate()])
    expect(await host.updaterCalls()).toEqual(['install'])
    // The cancel at the end is the command that tells the page to drop its recording before the
    // install.
    expect(await pushes()).toEqual(['downloading', 'ready', 'cancel'])
    const question = { message: 'Установить обновление сейчас?' }
    expect((await host.seen()).dialogs).toMatchObject([question, question])
  })

  // Once the install has been accepted, the quit may not be held up by another question.
  expect(await host.requestQuit()).toBe(true)
  expect(await exited).toBe(0)
})

test('the pill refuses an installer that is not the signed one, waits for an import, and installs', async ({
  kelo,
  page,
  feed,
}) => {
  const app = await kelo.launch({
    platform: 'win32',
    isPackaged: true,
    updateFeed: { url: feed.url },
    build: { updatePublicKeys: [feed.keys.publicKey] },
  })
  const { host, bridge } = app
  const pill = (name: string) => page.getByRole('button', { name })
  const settings = settingsDialog(page)
  await host.ignoreForcedExit()

  await test.step('settings say when the feed cannot be read', async () => {
    await settings.open()
    // Nothing has been published yet, so this check is bound to fail and the settings have to say
    // so.
    await host.admitUpdateCheck()
    await settings.button('Проверить обновления').click()
    await expect(settings.row('Обновления')).toContainText('Не удалось проверить обновления')
    await settings.close()
  })
  feed.publish({ version, installer: Buffer.from('changed'), signedFor: {} })
  const pushes = await listenForPushes(page)

  async function checkForUpdates(): Promise<void> {
    await host.admitUpdateCheck()
    await bridge.keloUpdater.checkForUpdates()
  }

  async function downloadAndInstall(): Promise<void> {
    await pill('Доступно обновление').click()
    await pill('Перезапустить для обновления').click()
  }

  await checkForUpdates()
  await downloadAndInstall()
  await expect(pill('Не удалось обновить')).toBeVisible()
  // The wrong installer gets as far as ready and is refused when it is about to be installed. The
  // empty list of calls shows that it was not handed on.
  expect(await pushes()).toEqual(['checking', 'available', 'downloading', 'ready', 'error'])
  expect(await host.updaterCalls()).toEqual([])

  feed.publish({ version })
  feed.stallOnce(installerName(version))
  // The list still names the installer from the first round. Without emptying it, the poll below
  // would pass before the new download had begun.
  feed.requests.length = 0
  await checkForUpdates()
  await pill('Доступно обновление').click()
  await expect(pill('Загрузка… 0%')).toBeDisabled()
  await expect.poll(() => feed.requests).toContain(installerName(version))

  await host.holdWorker('asrWorker')
  await importFile(page, app, writeSampleRecording(kelo.scratch('call.wav')))
  // The import has interrupted the stalled download, which puts the state back to available.
  await expect.poll(() => bridge.keloUpdater.getStatus()).toEqual({ state: 'available', version })
  // Asking again during the import does not start a download but records the delay, and the
  // settings show its time and reason.
  await bridge.keloUpdater.downloadUpdate()
  await settings.open()
  await expect(settings.row('Обновления')).toContainText(
    /отложено с \d\d:\d\d: идёт фоновый импорт/,
  )
  await host.releaseWorker('asrWorker')
  await expect(settings.row('Обновления')).not.toContainText('отложено', { timeout: 60_000 })
  await settings.close()

  // The end of the import lifts the delay, and the download is then asked for anew through the
  // pill.
  await downloadAndInstall()
  await expect.poll(host.updaterCalls).toEqual(['install'])
  expect((await host.seen()).dialogs).toEqual([])
})

test('on macOS a real recording cancels the download, and a confirmed install discards it', async ({
  kelo,
  page,
}) => {
  const { host, bridge } = await kelo.launch({ isPackaged: true })
  await mainScreen(page).waitFor()
  await host.ignoreForcedExit()
  // On this platform the test plays the updater's part and reports its events by hand, in place of
  // a feed.
  await host.updaterReports('available', { version })
  await bridge.keloUpdater.downloadUpdate()

  await startRecording(page)
  await expect.poll(host.updaterCalls).toContain('cancel')

  await host.updaterReports('downloaded', { version })
  // No answer has been set for the question, and the recording has to go on as after a refusal.
  await bridge.keloUpdater.installUpdate()
  await recordUntil(page, 1)
  expect(await host.updaterCalls()).not.toContain('install')

  await host.willAnswer('confirm', true)
  await bridge.keloUpdater.installUpdate()
  await expect(recordingScreen(page)).toBeHidden()
  await expect.poll(() => host.updaterCalls()).toContain('install')
  expect(await bridge.kelo.listMeetings()).toEqual([])
  expect(fs.existsSync(kelo.stoppedDir)).toBe(false)

  await test.step('one that begins while the update is unpacked stops the quit', async () => {
    // This recording began after the install was confirmed, so nobody has agreed to lose it, and
    // the window must refuse to close.
    await startRecording(page)
    await host.beginUpdateQuit()
    expect(await host.closeWindow()).toBe(false)
    await recordUntil(page, 1)
    await host.push('kelo:trayRequestCancel')
    await expect(recordingScreen(page)).toBeHidden()
  })

  await test.step('so does an import', async () => {
    await bridge.keloUpdater.installUpdate()
    await bridge.keloUpdater.setImportBusy(true)
    await host.beginUpdateQuit()
    expect(await host.closeWindow()).toBe(false)
    await bridge.keloUpdater.setImportBusy(false)
  })

  // This time the recording is there when the install is confirmed. The user has accepted its
  // loss, so the same quit goes through.
  await bridge.keloCapture.reportRecordingStatus({ phase: 'recording', elapsedSec: 5 })
  await host.willAnswer('confirm', true)
  await bridge.keloUpdater.installUpdate()
  await host.beginUpdateQuit()
  expect(await host.closeWindow()).toBe(true)
})

test('after an install that did nothing, a Mac works and guards its quit again', async ({
  kelo,
  page,
}) => {
  await withoutUi(page)
  const app = await kelo.launch({ isPackaged: true, env: { KELO_SIMULATE_UPDATE_QUIT: 'noop' } })
  const { host, bridge } = app
  // The simulated install closes no window. The log line marks the moment when the app has taken
  // itself back into service, and the checks below rely on it.
  await expect.poll(kelo.log).toContain('no window closed, app restored')

  // The window refuses to close for good again, and the quit further down is held by a paused
  // recording, so both guards are back.
  expect(await host.closeWindow()).toBe(false)
  expect(await seedMeeting(kelo, app)).toMatchObject({ diarizationStatus: 'done' })
  await bridge.keloCapture.reportRecordingStatus({ phase: 'paused', elapsedSec: 5 })
  await expect.poll(host.tray).toMatchObject({ image: 'white cassette' })
  expect(await host.requestQuit()).toBe(false)
  expect(await host.updaterCalls()).not.toContain('install')
})

// Each row pairs a mode with the last line its log must end on. In the first the quit completes by
// itself, and in the second the watchdog ends the process after 8000ms.
for (const [mode, platform, lastLine] of [
  ['1', 'win32', /quit: exitCode=0 \(update\)/],
  ['hold', 'darwin', /update-quit watchdog fired after 8000ms/],
] as const) {
  test(`the simulated install "${mode}" ends the process and leaves no temporary audio`, async ({
    kelo,
    page,
  }) => {
    const main = kelo.start({
      platform,
      isPackaged: true,
      env: { KELO_SIMULATE_UPDATE_QUIT: mode },
    })
    const url = await main.address
    // The folder is filled while the process runs, so its absence at the end shows that the way
    // out removes it.
    const recordings = leaveTemporaryAudio(kelo)
    await page.goto(url ?? '')

    expect(await main.exited).toBe(0)
    expect(main.log().trim().split('\n').at(-1)).toMatch(lastLine)
    expect(fs.existsSync(recordings)).toBe(false)
  })
}

test('an isolated run has no updater, and Linux no tray', async ({ kelo }) => {
  // Setting the data folder through the environment is what makes the run isolated. The check for
  // updates must then end quietly, without a call to the updater, even in a packaged app.
  const env = { KELO_USER_DATA_DIR: kelo.userData }
  const { host, bridge } = await kelo.launch({ platform: 'linux', isPackaged: true, env })

  await bridge.keloUpdater.checkForUpdates()

  expect([await host.updaterCalls(), await host.tray()]).toEqual([[], null])
})
