/*
 * Opens dialogs, menus, cards and the agent's panel on top of one another and checks which of them
 * gets the keys, the clicks and the screen. Events come from two sides: the page is clicked and
 * typed into, while the host opens files, works the tray menu and pushes messages as the system
 * would. Workers are held where an import has to stay unfinished, and agent answers are fed by
 * hand where the moment of scrolling matters.
 */
import fs from 'node:fs'
import type { Locator } from '@playwright/test'
import { anEvent } from '../../support/calendar/events.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { agentPanel } from '../agent/panel.ts'
import { calendarScreen, lastWeek } from '../calendar/screen.ts'
import { accountButton, settingsDialog } from '../settings/dialog.ts'
import { button, mainScreen } from '../support/controls.ts'
import { confirmImport, floatingCard, importDialog, importFile } from '../support/imports.ts'
import type { RunningKelo } from '../support/kelo.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeeting } from '../support/meetings.ts'
import {
  notesEditor,
  prepareCapture,
  pressRecord,
  recordingScreen,
  typeNotes,
} from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'

/** Opens the tray's menu until it offers the recording, and starts one. */
async function recordFromTray({ host }: RunningKelo): Promise<void> {
  // toPass tries again when the block throws, and each try opens the menu anew, so an item that
  // appears late is still found.
  await expect(async () => {
    await host.openTrayMenu()
    await host.clickTrayItem('Начать запись')
  }).toPass({ timeout: 20_000 })
}

test('the dialog on top is the one that takes the keys, and the search opens on any layout', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ microphoneStatus: 'denied' })
  const settings = settingsDialog(page)
  await settings.open()
  // With the settings on top the shortcut must do nothing. If it switched the screen behind them,
  // the library would be gone once Escape closes the dialog.
  await page.keyboard.press('Control+k')
  await page.keyboard.press('Escape')
  await expect(settings.dialog).toBeHidden()
  await expect(mainScreen(page, 'library')).toBeVisible()

  // Three layers pile up here: the import dialog, its open list and the microphone alert. The
  // first Escape may close just the alert, and the next one goes to the import dialog.
  const recording = writeSampleRecording(kelo.scratch('call.wav'))
  await app.host.openFile(recording)
  await importDialog(page).getByRole('combobox').click()
  await expect(page.getByRole('listbox')).toBeVisible()
  await recordFromTray(app)
  const alert = page.getByRole('dialog', { name: 'Кело не может начать запись' })
  await alert.getByRole('button', { name: 'Открыть настройки микрофона' }).click()
  await page.keyboard.press('Escape')
  await expect(alert).toBeHidden()
  await expect(importDialog(page)).toBeVisible()
  await page.keyboard.press('Escape')

  // The same key on a Russian keyboard.
  await page.evaluate(() =>
    document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'л', code: 'KeyK', ctrlKey: true, bubbles: true }),
    ),
  )
  // The event above carries the key л but the code KeyK, so a shortcut that compared nothing but
  // the key would miss it.
  const search = page.getByRole('textbox', { name: 'Искать по записям' })
  await expect(search).toBeFocused()
  // The search screen is already showing here, so the shortcut has to bring the focus back and not
  // merely open the screen.
  await button(page, 'Открыть агента').click()
  await expect(search).not.toBeFocused()
  await page.keyboard.press('Control+k')
  await expect(search).toBeFocused()
})

test('a double click does what a click does, and nothing to what that has brought under the pointer', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'text' })
  // The string is walked letter by letter, which gives six documents and, with the meeting, seven
  // cards to lie under the dialogs.
  for (const title of 'АБВГДЕ') await seedDocument(kelo, app, { title, text: 'Текст' })
  await page.reload()
  const dialog = page.getByRole('dialog')

  await button(page, 'Импортировать файл').dblclick()
  await dialog.getByRole('switch').click()
  await button(dialog, 'Импортировать').click()
  await button(page, 'Импортировать файл').dblclick()
  // The confirmed import and the double click after it account for one host dialog each. If both
  // halves of that double click counted, there would be three.
  await expect.poll(async () => (await app.host.seen()).dialogs).toHaveLength(2)
  const card = page.locator('.meeting-card').first()
  await card.hover()
  await button(card, 'удалить запись').dblclick()
  // Behind this button lies one of the cards.
  await button(dialog, 'Отмена').dblclick()
  await expect(dialog).toBeHidden()
  // Had the second click fallen through to a card, a meeting would be open instead of the library.
  await expect(mainScreen(page, 'library')).toBeVisible()

  await openMeeting(page, app, meeting)
  await button(page, 'действия с записью').click()
  // The second click comes when the menu item has already done its work. It must not take the
  // focus from the title, or the typed name would be lost.
  await page.getByRole('menuitem', { name: 'Переименовать запись' }).dblclick()
  await page.keyboard.type('Релиз')
  await page.keyboard.press('Tab')
  await expect(page.getByRole('heading', { level: 1, name: 'Релиз' })).toBeVisible()
  await page.getByRole('tab', { name: 'Аудио' }).click()
  // The first click puts the question in place, and the second must not answer it. The stored
  // meeting is read as well, since the question alone would not show that the audio survived.
  await button(page, 'удалить аудио').dblclick()
  await expect(page.locator('.audio-question')).toBeVisible()
  expect(await storedMeeting(app, meeting)).toMatchObject({ hasAudio: true })

  // With the worker held no import can finish, so the first is in progress while two wait behind
  // it.
  await app.host.holdWorker('asrWorker')
  for (const name of ['first', 'second', 'third'])
    await importFile(page, app, writeSampleRecording(kelo.scratch(`${name}.wav`)))
  await button(floatingCard(page), 'Отменить импорт').dblclick()
  // Cancelling the first import leaves second on the card and third as the +1. If both clicks had
  // counted, the card would show third and no +1.
  await expect(floatingCard(page)).toContainText('second')
  await expect(floatingCard(page)).toContainText('+1')

  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  await accountButton(page).dblclick()
  // Two separate toggles would leave the menu closed again.
  await expect(accountButton(page)).toHaveAttribute('aria-expanded', 'true')
  await page.keyboard.press('Escape')
  const panel = agentPanel(page)
  await button(page, 'Открыть агента').dblclick()
  await panel.button('Скрыть агента').dblclick()
  await panel.open()
  await panel.field.fill('Что решили?')
  // The second click must not stop the answer that the first one has asked for, hence the check
  // for the word that marks a stopped answer.
  await panel.button('Отправить').dblclick()
  await expect(panel.last.locator('[aria-busy=false]')).toBeVisible()
  await expect(panel.last).not.toContainText('Остановлено')
})

test('in a narrow window nothing covers what the user opens', async ({ kelo, page }) => {
  await page.setViewportSize({ width: 620, height: 560 })
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'audio' })
  await page.reload()
  const settings = settingsDialog(page)
  const openAgent = () => page.getByRole('button', { name: 'Открыть агента' }).click()

  await openAgent()
  // The host's push asks the page to show a meeting. The same push is repeated below over each
  // kind of overlay, and each has to give way, or the meeting would open unseen behind it.
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(page.getByRole('heading', { level: 1, name: meeting.title })).toBeVisible()
  await settings.open()
  await openMeeting(page, app, meeting)
  await expect(settings.dialog).toBeHidden()
  await accountButton(page).click()
  await page.getByRole('button', { name: 'Что нового?' }).click()
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(page.getByRole('dialog')).toBeHidden()
  await button(page, 'Импортировать файл').click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(page.getByRole('dialog')).toBeHidden()
  await button(page, 'Новый проект').click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(page.getByRole('dialog')).toBeHidden()
  // Without the microphone, pressing record brings up a dialog in place of a recording, which
  // gives one more overlay to push a meeting over.
  await app.host.change({ microphoneStatus: 'denied' })
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toBeVisible()
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(page.getByRole('dialog')).toBeHidden()
  // Access is given back because the recordings at the end of this test have to start.
  await app.host.change({ microphoneStatus: 'granted' })
  await accountButton(page).click()
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(accountButton(page)).toHaveAttribute('aria-expanded', 'false')

  // Made narrow, the window has no room for the agent beside the screen.
  await button(page, 'Все записи').click()
  await page.setViewportSize({ width: 1280, height: 560 })
  await openAgent()
  // The delete button is clicked after the pointer rests on the card, while the window is still
  // wide.
  await page.locator('.meeting-card').hover()
  await button(page, 'удалить запись').click()
  await page.setViewportSize({ width: 620, height: 560 })
  // The dialog was opened beside the agent in a wide window. After the narrowing it must still lie
  // above the agent, or this click would not reach its button.
  await page.getByRole('dialog').getByRole('button', { name: 'Отмена' }).click()
  await page.setViewportSize({ width: 1280, height: 560 })
  await openMeeting(page, app, meeting)
  await button(page, 'действия с записью').click()
  await page.setViewportSize({ width: 620, height: 560 })
  // The agent now covers the button that the menu belongs to, so the menu has to go with it.
  await expect(page.getByRole('menu')).toBeHidden()
  await agentPanel(page).button('Скрыть агента').click()
  await settings.open('Хранилище')
  await settings.dialog.getByRole('combobox').click()
  // Going from 620 to 720 changes the layout under an open list, which has to close and not hang
  // where its field used to be.
  await page.setViewportSize({ width: 720, height: 560 })
  await expect(page.getByRole('listbox')).toBeHidden()
  await page.setViewportSize({ width: 620, height: 560 })
  await settings.close()

  // The agent covers the screen again, so the imported document's heading can be seen only if the
  // import moves the agent away.
  await openAgent()
  fs.writeFileSync(kelo.scratch('Повестка.md'), 'Текст')
  await importFile(page, app, kelo.scratch('Повестка.md'))
  await expect(page.getByRole('heading', { level: 1, name: 'Повестка' })).toBeVisible()

  await openAgent()
  await prepareCapture(page)
  await recordFromTray(app)
  await expect(recordingScreen(page)).toBeVisible()
  // The first recording is thrown away so that the tray can start another, this time with the
  // settings open in front.
  await button(page, 'Отменить').click()
  await button(page, 'Удалить запись').click()
  await settings.open()
  await recordFromTray(app)
  await expect(recordingScreen(page)).toBeVisible()
  await expect(settings.dialog).toBeHidden()
})

test('the questions before an import wait while the user looks at what else they opened', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'audio' })
  await page.reload()
  const title = importDialog(page).getByRole('textbox', { name: /^название/ })
  // Two files are opened in a row. Their questions come one at a time, with the second waiting for
  // the first to be answered.
  for (const name of ['Повестка', 'Итоги']) {
    fs.writeFileSync(kelo.scratch(`${name}.md`), 'Текст')
    await app.host.openFile(kelo.scratch(`${name}.md`))
  }

  // The title is changed before the meeting is pushed, so that the test can tell kept answers from
  // a dialog built afresh.
  await title.fill('Планы')
  await app.host.push('kelo:openMeeting', meeting.id)
  await expect(importDialog(page)).toBeHidden()
  await page.getByRole('tab', { name: 'Аудио' }).click()
  // The waiting card goes by the name of the file, not by the title typed into the dialog.
  await expect(floatingCard(page)).toHaveText('Импорт ждёт: Повестка.md')
  await button(page, 'Продолжить импорт').click()
  await expect(title).toBeFocused()
  await expect(title).toHaveValue('Планы')
  await confirmImport(page)
  await expect(page.getByRole('heading', { level: 1, name: 'Планы' })).toBeAttached()
  // Confirming the first import brings up the questions for the second file without another click
  // on the card.
  await expect(importDialog(page)).toContainText('Итоги.md')
})

test('a menu stays open while the agent answers, and closes once its own button scrolls away', async ({
  kelo,
  page,
  backend,
  calendars,
}) => {
  const app = await kelo.launch()
  await calendars.connectFeed(app.bridge.keloCalendar, [
    anEvent({ title: 'Ретро', start: lastWeek(1, 10) }),
  ])
  const meeting = await seedMeeting(kelo, app, { upTo: 'text' })
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const panel = agentPanel(page)
  const { openLastWeek, select, popover } = calendarScreen(page)
  const thread = page.locator('.agent-thread')
  await openMeeting(page, app, meeting)
  await panel.open()
  // The live answer stays open until end is called, so the test decides when new lines arrive.
  const answer = backend.agent.live()
  await panel.ask('Что решили?')

  /** Waits until new lines have moved the thread. */
  async function answerMore() {
    // The position is read before the lines are sent. A later, greater value proves that a scroll
    // has taken place, and without that an open menu would prove nothing.
    const before = await thread.evaluate((scroller) => scroller.scrollTop)
    answer.send({ delta: 'Новая строка ответа.\n\n'.repeat(40) })
    await expect
      .poll(() => thread.evaluate((scroller) => scroller.scrollTop))
      .toBeGreaterThan(before)
  }

  // The same check runs over three kinds of popup: a menu, a list and the calendar's popover. One
  // that closed on a scroll anywhere in the page would fail here, as the agent's thread is not
  // what holds its button.
  await page.locator('.event-chip').click()
  await answerMore()
  await expect(page.getByRole('menu')).toBeVisible()
  await page.keyboard.press('Escape')

  await page.getByRole('combobox', { name: 'Проект' }).click()
  await answerMore()
  await expect(page.getByRole('listbox')).toBeVisible()
  await page.keyboard.press('Escape')

  await openLastWeek()
  await select('Ретро')
  await answerMore()
  await expect(popover).toBeVisible()
  answer.end()
})

test("a job's card covers neither the question nor the note that is being typed", async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  // The held worker keeps the import unfinished, so its card stays on screen through the whole
  // test.
  await app.host.holdWorker('asrWorker')
  await importFile(page, app, writeSampleRecording(kelo.scratch('call.wav')))
  /** A click that would land on something else times out. */
  const isFree = (target: Locator) => target.click({ trial: true })

  const panel = agentPanel(page)
  await panel.open()
  // A trial click runs Playwright's checks, including whether the target would receive the
  // pointer, but does not press.
  await isFree(panel.field)
  await panel.button('Скрыть агента').click()

  // The recording puts this import's questions away, and a second card stands for them.
  fs.writeFileSync(kelo.scratch('Повестка.md'), 'Текст')
  await app.host.openFile(kelo.scratch('Повестка.md'))
  await prepareCapture(page)
  await recordFromTray(app)
  await expect(floatingCard(page)).toHaveCount(2)
  // Twenty-four lines and a last one make 25 blocks, enough to bring the end of the notes down
  // towards the floating cards.
  await typeNotes(page, `${'заметка\n'.repeat(24)}последняя`)
  const notes = notesEditor(page).locator('.notes-block-text')
  await isFree(notes.last())

  // Typing near the top of long notes must keep the caret's line in view. Making room for the
  // cards may not scroll the editor to its end.
  await notes.nth(2).click()
  await page.keyboard.press('Enter')
  await page.keyboard.type('в начале')
  await expect(notesEditor(page).getByText('в начале')).toBeInViewport()

  await accountButton(page).click()
  await page.getByText('Выйти', { exact: true }).click()
  // Signing out adds a message among the floating cards, and the import's own cancel button must
  // remain reachable beside it.
  await expect(floatingCard(page).getByText(/^Вход откроется/)).toBeVisible()
  await isFree(button(page, 'Отменить импорт'))
})
