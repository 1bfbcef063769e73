/*
 * Drives Kelo in a real Electron through its tray, windows, menus, system boxes and repeated
 * launches. A test acts on the page through Playwright and on the main process through `evaluate`,
 * whose callbacks run over there and see just what is passed to them. Results that a test must
 * carry between such calls therefore stay in globals of the main process. Labels are matched in
 * Russian, the language that `launch` sets unless told otherwise. Most effects arrive later than
 * the call that causes them, hence the polling.
 */
import fs from 'node:fs'
import Database from 'better-sqlite3'
import type { Menu } from 'electron'
import { meetingScreen } from '../e2e/meeting/screen.ts'
import { importDialog } from '../e2e/support/imports.ts'
import { openMeeting, seedMeeting, storedMeeting, storedMeetings } from '../e2e/support/meetings.ts'
import {
  pressRecord,
  recordButton,
  recordedSec,
  recordingScreen,
  recordUntil,
} from '../e2e/support/recording.ts'
import { writeSampleRecording } from '../support/generatedModels/speechWav.ts'
import type { RunningKelo } from './support/installation.ts'
import { expect, test } from './support/test.ts'

/**
 * These live in the main process, so a test reads them through `evaluate`. `menuBar.cjs` fills
 * `trayMenu`, and the tests that replace a dialog or a popup fill the other two.
 */
declare global {
  /** What the tray shows, in the main process. */
  var trayMenu: Menu | undefined
  /** The last question that Kelo has asked in a box of the system. */
  var question: string
  /** What each right click has offered first. */
  var offered: string[]
}

/**
 * Gives undefined when there is no window at all, so an expected `false` also proves that the
 * window still exists.
 */
const isVisible = ({ app }: RunningKelo) =>
  app.evaluate(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.isVisible())

const closeWindow = ({ app }: RunningKelo) =>
  app.evaluate(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]?.close())

/**
 * Reads the latest menu given to the tray, and an empty list before the first one, so that polling
 * can simply go on.
 */
const trayLabels = ({ app }: RunningKelo) =>
  app.evaluate(() => globalThis.trayMenu?.items.map(({ label }) => label) ?? [])

/**
 * Waits for the label first, because the optional chaining would turn a click on a missing item
 * into a silent nothing.
 */
async function chooseFromTray(kelo: RunningKelo, label: string): Promise<void> {
  await expect.poll(() => trayLabels(kelo)).toContain(label)
  await kelo.app.evaluate(
    (_, wanted) => globalThis.trayMenu?.items.find((item) => item.label === wanted)?.click(),
    label,
  )
}

test('a meeting is recorded from the tray while the window stays hidden', async ({
  desktop,
  kelo,
}) => {
  const app = await kelo.launch({ hasTray: true })
  await app.page.locator('[data-coach=record]').waitFor()
  await closeWindow(app)
  await chooseFromTray(app, 'Начать запись')
  // The pause item is the sign that recording has begun. Playing sooner could lose the first
  // words.
  await expect.poll(() => trayLabels(app)).toContain('Пауза')
  await desktop.play(writeSampleRecording(kelo.scratch('call.wav')), 'meeting')
  await chooseFromTray(app, 'Остановить и расшифровать')

  // `play` has waited for the end of the file, so all of the speech is in. Just the number of
  // segments is compared here, not their text.
  await expect
    .poll(() => storedMeetings(app))
    .toMatchObject([{ diarizationStatus: 'done', segments: { length: 3 } }])
  expect(await isVisible(app)).toBe(false)
})

test('a quit while recording asks first, and discards the recording only on a yes', async ({
  kelo,
}) => {
  const { app, page } = await kelo.launch()
  // Replaces the system's box before quitting, so that nothing waits for a real click. The number
  // is the index of the pressed button: 0 goes on recording, 1 quits.
  const answerWith = (response: number) =>
    app.evaluate(({ app: electron, dialog }, button) => {
      dialog.showMessageBox = async () => ({ response: button, checkboxChecked: false })
      electron.quit()
    }, response)

  await pressRecord(page)
  await expect(recordingScreen(page)).toBeVisible()
  await answerWith(0)
  // A counter that gains another second proves that the recording survived the refused quit.
  await recordUntil(page, (await recordedSec(page)) + 1)

  // Listens before the answer is given, since the process could otherwise be gone before anyone
  // waits for its exit.
  const exited = new Promise((resolve) => app.process().once('exit', resolve))
  await answerWith(1)
  expect(await exited).toBe(0)
  expect(kelo.temporaryRecordings()).toEqual([])
})

test('a crash of the page ends its recording, says so, and leaves Kelo working', async ({
  kelo,
}) => {
  const running = await kelo.launch({ hasTray: true })
  const { app, page } = running
  await app.evaluate(({ dialog }) => {
    async function showMessageBox(...question: unknown[]) {
      globalThis.question = JSON.stringify(question)
      return { response: 1 }
    }
    // Keeps the arguments as JSON, whichever of them holds the text, so that the test can search
    // them for the message.
    Object.assign(dialog, { showMessageBox })
  })
  await pressRecord(page)
  await expect.poll(() => trayLabels(running)).toContain('Пауза')
  // Hidden before the crash, so that a visible window afterwards can be put down to Kelo's
  // reaction.
  await closeWindow(running)

  await app.evaluate(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.webContents.forcefullyCrashRenderer(),
  )

  await expect.poll(() => trayLabels(running)).toContain('Начать запись')
  expect(await app.evaluate(() => globalThis.question)).toContain('Запись потеряна')
  await expect.poll(() => isVisible(running)).toBe(true)
  // Repeats both steps together: a click that starts no recording within five seconds is made
  // again, until the test's own time runs out.
  await expect(async () => {
    await chooseFromTray(running, 'Начать запись')
    await expect.poll(() => trayLabels(running), { timeout: 5000 }).toContain('Пауза')
  }).toPass()
})

test('a second launch brings the first one back, with the file that it was given', async ({
  kelo,
}) => {
  const app = await kelo.launch()
  await app.page.locator('[data-coach=record]').waitFor()
  await closeWindow(app)
  // Without this wait, the check for a visible window below could pass before the window had ever
  // been hidden.
  await expect.poll(() => isVisible(app)).toBe(false)

  const note = kelo.scratch('План.md')
  fs.writeFileSync(note, 'Сроки')
  // `run` returns once the second process has exited, while the first goes on with the same
  // profile.
  expect(await kelo.run({ args: [note] })).toMatchObject({ exitCode: 0 })

  await expect.poll(() => isVisible(app)).toBe(true)
  await expect(importDialog(app.page)).toContainText('План')
})

test('a second launch spares the first one while another program holds the archive', async ({
  kelo,
}) => {
  const app = await kelo.launch()
  const { id: meetingId } = await seedMeeting(kelo, app)
  const archive = new Database(kelo.archive)
  // Takes SQLite's write lock at once, without changing anything, so other writers are held off
  // until the connection closes.
  archive.exec('BEGIN IMMEDIATE')
  // Not awaited, so that the first Kelo is busy with the locked archive while the second one
  // starts. The edit may fail, and the empty handler keeps that from counting as an unhandled
  // rejection.
  const edit = app.bridge.kelo.renameMeeting({ meetingId, title: 'Итоги' })
  edit.catch(() => {})

  expect(await kelo.run({})).toMatchObject({ exitCode: 0 })

  archive.close()
  // Closing has rolled the transaction back and freed the lock. A rename that now succeeds shows
  // that the first Kelo is still running and able to write.
  await app.bridge.kelo.renameMeeting({ meetingId, title: 'Итоги' })
})

test('the menu takes an edit back and makes it again, and a log-off saves it', async ({ kelo }) => {
  const app = await kelo.launch()
  const edited = app.page.getByRole('main').getByText('всем')
  // Searches one level below the menu bar, and hands the window to the item as the focused one.
  const chooseFromMenu = (label: string) =>
    app.app.evaluate(({ BrowserWindow, Menu }, wanted) => {
      const [window] = BrowserWindow.getAllWindows()
      const items = Menu.getApplicationMenu()?.items.flatMap(({ submenu }) => submenu?.items ?? [])
      items?.find((item) => item.label === wanted)?.click(undefined, window)
    }, label)
  const meeting = await seedMeeting(kelo, app)
  await app.page.reload()
  await openMeeting(app.page, app, meeting)
  await meetingScreen(app.page).typeAfter(/спасибо/, ' всем')
  await chooseFromMenu('Отменить')
  await expect(edited).toHaveCount(0)
  await chooseFromMenu('Повторить')
  await expect(edited).toHaveCount(1)

  // Electron sends this event on Windows, so it is emitted by hand, with an object that has the
  // one method of a real event put in.
  await app.app.evaluate(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]?.emit('query-session-end', { preventDefault() {} }),
  )

  await expect
    .poll(() => storedMeeting(app, meeting))
    .toMatchObject({
      segments: expect.arrayContaining([
        expect.objectContaining({ text: expect.stringContaining('всем') }),
      ]),
    })
})

test('a right click offers to paste into empty notes, which move as they take the focus, but not into a button', async ({
  kelo,
}) => {
  const { page, ...app } = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  await page.reload()
  await openMeeting(page, app, meeting)
  // No native menu opens. Each popup adds its first enabled label instead, or an empty string if
  // it has none.
  await app.app.evaluate(({ clipboard, Menu }) => {
    clipboard.writeText('бюджет')
    globalThis.offered = []
    Menu.prototype.popup = function () {
      globalThis.offered.push(this.items.find(({ enabled }) => enabled)?.label ?? '')
    }
  })
  const offered = () => app.app.evaluate(() => globalThis.offered)
  const heading = page.getByRole('heading', { level: 1 })

  await meetingScreen(page).tab('Заметки').click()
  await meetingScreen(page).editor('Заметки').click({ button: 'right' })

  await expect.poll(offered).toEqual(['Вставить'])

  // The later click on the heading acts as a marker: had the button opened a menu, the list would
  // hold three entries instead of two. The double click selects a word, which gives the heading
  // something to copy.
  await recordButton(page).click({ button: 'right' })
  await heading.dblclick()
  await heading.click({ button: 'right' })
  await expect.poll(offered).toEqual(['Вставить', 'Копировать'])
})

test('a sign-in outlasts a restart and a change of the system language', async ({
  backend,
  kelo,
}) => {
  const account = backend.addAccount({})
  const first = await kelo.launch()
  await first.bridge.kelo.login(account)
  await first.app.close()

  // The keyring belongs to the desktop fixture and outlives the first process, so the second
  // launch finds the same profile and the same secrets.
  const { bridge } = await kelo.launch({ language: 'en' })
  expect(await bridge.kelo.getAuth()).toMatchObject({ email: account.email })
})

test('a start says when there is no writing where its data belong', async ({ kelo }) => {
  const refusal = 'Кело не может записывать в папку'
  // Where not even root may write.
  const firstStart = await kelo.run({ env: { XDG_CONFIG_HOME: '/sys' } })
  expect(firstStart).toMatchObject({ exitCode: 1, output: expect.stringContaining(refusal) })

  // Here the settings folder itself can be written, but Kelo's own folder inside it is a link to
  // `/sys`.
  const settings = kelo.scratch('settings')
  fs.mkdirSync(settings)
  fs.symlinkSync('/sys', `${settings}/kelo`)
  const laterStart = await kelo.run({ env: { XDG_CONFIG_HOME: settings } })
  expect(laterStart).toMatchObject({ exitCode: 1, output: expect.stringContaining(refusal) })
})

test('the packaged application lets no other program drive its pages', async ({ kelo }) => {
  // A port would be announced in the output. For the pipe, `run` supplies a request on descriptor
  // 3 and collects any answer on descriptor 4, where `protocolVersion` would appear.
  for (const door of ['--remote-debugging-port=0', '--remote-debugging-pipe']) {
    // This ends the run once the page has loaded.
    const env = { KELO_SIMULATE_UPDATE_QUIT: '1' }
    const { exitCode, output } = await kelo.run({ isPackaged: true, args: [door], env })
    // Exit code 0 shows that the run got to its planned end, so silence in the output means
    // something.
    expect(exitCode).toBe(0)
    expect(output).not.toMatch(/DevTools listening|protocolVersion/)
  }
})
