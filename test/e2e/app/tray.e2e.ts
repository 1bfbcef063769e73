/*
 * Runs recordings, choices and quits from the tray menu and compares three views of the same
 * state: the menu the host holds, the page, and the stored meetings. Most tests prepare the
 * capture first, then choose items and poll, because the menu follows the page with a delay.
 * Confirmation boxes are answered through the host, and the answer has to be set before the item
 * that asks is chosen.
 */
import fs from 'node:fs'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { button, mainScreen } from '../support/controls.ts'
import type { RunningKelo } from '../support/kelo.ts'
import { seedDocument } from '../support/meetings.ts'
import {
  FIRST_LINE_SEC,
  prepareCapture,
  pressRecord,
  recordingScreen,
  recordUntil,
  startRecording,
  stopRecording,
} from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

/** Opens the menu until it offers the item, and clicks it. */
async function choose({ host }: RunningKelo, ...labels: string[]): Promise<void> {
  await expect(async () => {
    await host.openTrayMenu()
    await host.clickTrayItem(...labels)
  }).toPass({ timeout: 20_000 })
}

const meetingsOf = ({ bridge }: RunningKelo) => bridge.kelo.listMeetings()

test('on macOS a meeting is recorded from the menu bar while the window is hidden', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ isPackaged: true })
  const { host, bridge } = app
  // The project is made behind the page's back, so the page is reloaded to learn of it.
  await bridge.kelo.createProject('R&D')
  await page.reload()
  await mainScreen(page).waitFor()
  await prepareCapture(page)
  await host.closeWindow()

  await choose(app, 'Проект', 'R&D')
  await choose(app, 'Участники', '2')
  await choose(app, 'Начать запись')
  await expect.poll(async () => (await host.tray())?.menu).toContain('Пауза')
  // The count of built menus is taken once the recording runs. It must be the same after some
  // seconds, so the ticking time has to change in place and not by a rebuild.
  const menusBuilt = (await host.tray())?.menusBuilt
  await recordUntil(page, FIRST_LINE_SEC)
  const ticking = await host.tray()
  expect(ticking).toMatchObject({ image: 'white cassette', menusBuilt })
  // The lookahead rejects a clock that still stands at zero: 00:00:02 passes, 00:00:00 does not.
  expect(ticking?.tooltip).toMatch(/^Идёт запись · 00:00:(?!00)/)
  expect(ticking?.menu[0]).toBe(`[${ticking?.tooltip}]`)

  // The second pause makes the stop come from a paused recording.
  for (const item of ['Пауза', 'Продолжить', 'Пауза', 'Остановить']) await choose(app, item)

  await expect
    .poll(() => meetingsOf(app), { timeout: 60_000 })
    .toMatchObject([{ project: 'R&D', participantCount: 2, diarizationStatus: 'done' }])
  expect(await host.window()).toMatchObject({ visible: false, timesBroughtForward: 0 })
  // The project outlives the recording, while the number of participants, 2 a moment ago, goes
  // back to automatic.
  expect(await host.tray()).toMatchObject({
    image: 'white arch',
    menu: expect.arrayContaining(['Проект: R&D', 'Участники: Авто']),
  })

  await test.step('the last choice of a project wins, and the menu tells it before it is opened', async () => {
    // Reads the menu as the host holds it, without opening it, so a menu that was refreshed on
    // opening would be caught.
    const menu = async () => (await host.tray())?.menu
    const projectOf = async () => (await menu())?.find((item) => item.startsWith('Проект'))
    await button(page, 'Новый проект').click()
    await page.keyboard.type('Найм')
    await page.keyboard.press('Enter')
    await expect.poll(projectOf).toBe('Проект: Найм')

    // The page chose last before this line and the tray chooses last here, so both directions are
    // covered: the heading has to follow the tray, and the recording has to take its project.
    await choose(app, 'Проект', 'R&D')
    await expect(page.getByRole('heading', { level: 1 })).toHaveText('R&D')
    await pressRecord(page)
    await expect.poll(menu).toContain('Пауза')
    expect(await projectOf()).toBe('Проект: R&D')
  })
})

test('on Windows the tray leads to the window, with its picks, meetings and files', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ platform: 'win32', isPackaged: true, locale: 'en' })
  const { host, bridge } = app
  await bridge.kelo.createProject('Sales')
  await seedDocument(kelo, app, { title: 'Plan', text: 'Ship it.' })
  await page.reload()
  await mainScreen(page).waitFor()
  await expect.poll(host.tray).toMatchObject({ tooltip: 'Kelo - not recording' })

  async function bringsWindowForward(...labels: string[]) {
    // The window is hidden first, so that its being visible afterwards can come from the chosen
    // item alone.
    await host.closeWindow()
    await choose(app, ...labels)
    await expect.poll(host.window).toMatchObject({ visible: true })
  }

  await choose(app, 'Project', 'Sales')
  await choose(app, 'Participants', '3')
  await bringsWindowForward('Start Recording')
  // Here the tray item brings the window forward without starting anything. The recording begins
  // with the page's own button below.
  await expect(recordingScreen(page)).toBeHidden()
  await prepareCapture(page)
  await page.locator('[data-coach=record]').click()
  // While a recording runs, the menu shows what the page reports.
  await expect
    .poll(async () => (await host.tray())?.menu)
    .toEqual(expect.arrayContaining(['Pause', 'Project: Sales', 'Participants: 3']))

  // A refused question must leave the recording running, which the advancing clock shows. The
  // second question is accepted and ends it.
  await host.willAnswer('confirm', false)
  await choose(app, 'Cancel')
  await recordUntil(page, 1)
  await host.willAnswer('confirm', true)
  await choose(app, 'Cancel')
  await expect(recordingScreen(page)).toBeHidden()
  const question = { message: 'Cancel recording?', confirmLabel: 'Delete recording' }
  expect((await host.seen()).dialogs).toMatchObject([question, question])
  // The one left is the seeded document, so the cancelled recording was not stored.
  expect(await meetingsOf(app)).toHaveLength(1)

  await bringsWindowForward('Recent meetings', 'Plan')
  await expect(page.getByRole('heading', { level: 1, name: 'Plan', exact: true })).toBeVisible()

  await host.willAnswer('pickFile', writeSampleRecording(kelo.scratch('call.wav')))
  await bringsWindowForward('Import File')
  await expect(page.getByRole('dialog').getByRole('textbox').first()).toHaveValue('call')
})

test('Quit asks until every recording is saved, and a discarded one leaves nothing', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ isPackaged: true })
  const { host } = app
  const lastQuestion = async () => (await host.seen()).dialogs.at(-1)?.message
  await mainScreen(page).waitFor()
  // Holding the worker keeps the first recording unsaved after it has been stopped, which is the
  // state the quit has to notice.
  await host.holdWorker('asrWorker')
  await prepareCapture(page)
  await choose(app, 'Начать запись')
  await recordUntil(page, FIRST_LINE_SEC)
  await choose(app, 'Остановить')
  await expect.poll(() => host.heldMessages('asrWorker')).toBeGreaterThan(0)

  // A second recording, begun and cancelled meanwhile, must not hide the first from the guard.
  await page.locator('[data-coach=record]').click()
  await host.willAnswer('confirm', true)
  await choose(app, 'Отменить')
  await expect.poll(host.tray).toMatchObject({ image: 'white arch' })
  await choose(app, 'Выход')
  // The tray looks idle by now, yet the question still comes because the first recording is
  // waiting for its text.
  expect(await lastQuestion()).toBe('Завершить без сохранения?')

  await host.releaseWorker('asrWorker')
  await expect
    .poll(() => meetingsOf(app), { timeout: 60_000 })
    .toMatchObject([{ hasAudio: true, diarizationStatus: 'done' }])

  await startRecording(page)
  await recordUntil(page, 1)
  await host.willAnswer('confirm', true)
  await choose(app, 'Выход')

  expect(await app.exited).toBe(0)
  expect(fs.existsSync(kelo.stoppedDir)).toBe(false)
  // A fresh launch on the same data finds the first recording and no trace of the discarded one.
  expect(await meetingsOf(await kelo.launch())).toHaveLength(1)
})

test('an answer to an old question leaves the recording alone that has begun since', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ isPackaged: true })
  const { host } = app
  const questions = async () => (await host.seen()).dialogs.length
  await mainScreen(page).waitFor()
  await prepareCapture(page)

  // Each pass asks three times: two held boxes for the item under test and one cancel that is
  // answered. Two passes make six, and the quit that asks anew makes the seventh.
  for (const [index, question] of ['Отменить', 'Выход'].entries()) {
    await pressRecord(page)
    await recordUntil(page, FIRST_LINE_SEC)
    // The item is chosen twice with the answer held, so the later box takes the place of the
    // earlier one.
    for (const _ of ['a box that is hidden', 'its successor']) {
      await host.willAnswer('confirm', 'hold')
      await choose(app, question)
    }
    // Stopping stores the recording that the held box was about, so by the time of the answer the
    // box speaks of something finished.
    await stopRecording(page)
    await expect
      .poll(() => meetingsOf(app), { timeout: 60_000 })
      .toMatchObject({ length: index + 1 })
    await pressRecord(page)
    await recordUntil(page, 1)
    await host.answerHeld('confirm', true)
    // The clock going on to two seconds proves that the late yes did not touch the new recording.
    await recordUntil(page, 2)
    await host.willAnswer('confirm', true)
    await choose(app, 'Отменить')
    await expect(recordingScreen(page)).toBeHidden()
  }

  // The last answer was about a recording that is stored by now, so the quit had to ask anew.
  expect(await questions()).toBe(7)
})
