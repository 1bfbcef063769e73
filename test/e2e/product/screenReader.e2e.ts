/*
 * Checks what people who use a screen reader, a keyboard or forced colours depend on. The first
 * test follows the focus through a whole working session, in which each step builds on the state
 * left by the one before. The second compares computed colours of chosen and unchosen elements.
 * The third collects announcements through `listen` and compares the full list, so a repeated or
 * needless one fails as surely as a missing one.
 */
import type { Locator, Page } from '@playwright/test'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { agentPanel } from '../agent/panel.ts'
import { card } from '../library/screen.ts'
import { meetingScreen } from '../meeting/screen.ts'
import { button, named, pressKeys } from '../support/controls.ts'
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { recordUntil, startRecording, waitForMeeting } from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'

/**
 * Exact and of level 1, so neither a longer title nor a lower heading with the same words can
 * match.
 */
const heading = (page: Page, name: string) =>
  page.getByRole('heading', { level: 1, name, exact: true })

test('the focus goes on with the work, and is never lost with what it was on', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = meetingScreen(page)
  const dialog = page.getByRole('dialog')
  const agent = agentPanel(page)
  const menuItem = named('menuitem', page)

  await test.step('a stopped recording leads to the library, then to its meeting', async () => {
    // Holds the transcription back, so that the library is certain to be seen before the finished
    // meeting takes over.
    await app.host.holdWorker('asrWorker')
    await startRecording(page)
    await page.locator('.rec-option > input').fill('Бюджет')
    await meeting.button('Пауза').focus()
    // The layout changes with the width while the button has the focus. It must still have it in
    // both layouts, narrow first and then wide.
    for (const [width, layout] of [
      [620, 'narrow'],
      [1280, 'wide'],
    ] as const) {
      await page.setViewportSize({ width, height: 800 })
      await expect(page.locator(`.rec-layout.${layout}`)).toBeVisible()
      await expect(meeting.button('Пауза')).toBeFocused()
    }
    await recordUntil(page, 10)
    // Begins before the recording is stopped, or the first announcement could be missed.
    const heard = await listen(page)
    await meeting.button('Остановить и расшифровать').press('Enter')
    await expect(heading(page, 'Записи')).toBeFocused()
    await app.host.releaseWorker('asrWorker')
    // The meeting opens by itself once the worker is free, and its heading takes the focus from
    // the library's.
    await expect(heading(page, 'Бюджет')).toBeFocused({ timeout: 60_000 })
    await waitForMeeting(app, { title: 'Бюджет', diarizationStatus: 'done' })
    // The whole list is compared: one message for the start of processing and one for its end, in
    // this order.
    await expect.poll(heard).toEqual(['Бюджет · Обработка', 'Готово: Бюджет'])
  })

  await test.step('so do a dialog and a meeting that open before anything has had the focus', async () => {
    const stored = await waitForMeeting(app, { title: 'Бюджет' })
    // A reload leaves nothing focused, so the dialog has no earlier element to return the focus to
    // when Escape closes it.
    await page.reload()
    await expect(heading(page, 'Записи')).toBeVisible()
    await app.host.openFile(writeSampleRecording(kelo.scratch('demo.wav')))
    await expect(dialog).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(heading(page, 'Записи')).toBeFocused()
    // The same start for a meeting: its heading must take the focus although nothing had it
    // before.
    await page.reload()
    await openMeeting(page, app, stored)
    await expect(heading(page, 'Бюджет')).toBeFocused()
  })

  await test.step('each turn begins with its speaker and time', async () => {
    // The backslashes are doubled because this is a template literal: the pattern receives a
    // single one and matches one digit. Speaker and time are expected both on the button and at
    // the start of the paragraph.
    await expect(meeting.editor('Транскрипт')).toMatchAriaSnapshot(`
      - textbox "Транскрипт":
        - button /^Спикер 1, 00:0\\d$/
        - paragraph: /^Спикер 1, 00:0\\d. привет/
        - button /^Спикер 2, 00:0\\d$/
        - paragraph: /^Спикер 2, 00:0\\d. да/
    `)
  })

  await test.step('a renamed speaker keeps it, and a merged one passes it on', async () => {
    await meeting.speakerNames.first().fill('Анна')
    await page.keyboard.press('Enter')
    await expect(meeting.button('Действия со спикером Анна')).toBeVisible()
    await expect(meeting.speakerNames.first()).toBeFocused()

    // Opened from the speaker that is about to vanish. The merge removes this button, so the focus
    // cannot come back to it and goes to the transcript tab.
    await meeting.button('Действия со спикером Спикер 2').press('Enter')
    await menuItem('Объединить с…').press('Enter')
    await menuItem('Анна').press('Enter')
    await button(dialog, 'Объединить').press('Enter')
    await expect(meeting.speakerNames).toHaveCount(1)
    await expect(meeting.tab('Транскрипт')).toBeFocused()
  })

  await test.step('deleted audio and a stopped pill pass it on', async () => {
    await meeting.tab('Аудио').press('Enter')
    await meeting.button('играть').press('Enter')
    // Leaving the audio tab while it plays brings up the stop button. Stopping removes that button
    // from under the focus, which then moves to the heading.
    await meeting.tab('Транскрипт').press('Enter')
    await button(page, 'Остановить').press('Enter')
    await expect(heading(page, 'Бюджет')).toBeFocused()

    await meeting.tab('Аудио').press('Enter')
    await meeting.button('удалить аудио').press('Enter')
    // The delete button goes away together with the audio. The tab is what remains near it.
    await meeting.button('Удалить').press('Enter')
    await expect(page.getByText('Аудио этой встречи недоступно')).toBeVisible()
    await expect(meeting.tab('Аудио')).toBeFocused()
  })

  await test.step('so do a card, a deleted meeting and a deleted project', async () => {
    await button(page, 'Все записи').press('Enter')
    // Opening a card takes the card itself off the screen, so the focus has to move on to the
    // meeting's heading.
    await card(page, 'Бюджет').getByRole('button').first().press('Enter')
    await expect(heading(page, 'Бюджет')).toBeFocused()
    await meeting.button('действия с записью').press('Enter')
    await menuItem('Удалить запись').press('Enter')
    // Any character that is not blank will do: the dialog must describe what is about to happen,
    // in whatever words.
    await expect(dialog).toHaveAccessibleDescription(/\S/)
    await button(dialog, 'Удалить').press('Enter')
    await expect(heading(page, 'Записи')).toBeFocused()

    await button(page, 'Новый проект').press('Enter')
    await page.keyboard.type('Альфа')
    await pressKeys(page, 'Enter')
    await expect(button(page, 'Действия с проектом')).toHaveAccessibleDescription('Альфа')
    await button(page, 'Действия с проектом').press('Enter')
    await menuItem('Удалить').press('Enter')
    await button(dialog, 'Удалить').press('Enter')
    // The deleted project's menu button is gone, so the button that creates projects gets the
    // focus.
    await expect(button(page, 'Новый проект')).toBeFocused()
  })

  await test.step('the agent opens on its question, and gives the focus back', async () => {
    await signIn(page, app, backend.addAccount())
    // Run at a wide and a narrow window, since the panel must take and return the focus in both.
    for (const width of [1280, 620]) {
      await page.setViewportSize({ width, height: 800 })
      await button(page, 'Открыть агента').press('Enter')
      await expect(agent.field).toBeFocused()
      await button(page, 'Скрыть агента').press('Enter')
      await expect(button(page, 'Открыть агента')).toBeFocused()
    }
  })
})

test('forced colours tell what is chosen, on or found from the rest', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'speakers' })
  await signIn(page, app, backend.addAccount())
  // Reads the colour as computed, after the forced palette has been applied, and from the first
  // match if there are several.
  const colour = (target: Locator) =>
    target.first().evaluate((element) => getComputedStyle(element).backgroundColor)

  // Each pass opens the meeting again, because the one before ended in the search.
  for (const colorScheme of ['dark', 'light'] as const) {
    await page.emulateMedia({ forcedColors: 'active', colorScheme })
    await openMeeting(page, app, meeting)
    const views = page.locator('main .segmented > button')
    expect(await colour(views.nth(0))).not.toBe(await colour(views.nth(1)))
    const speaker = page.locator('main .spk')
    expect(await colour(speaker.locator('.dot'))).not.toBe(await colour(speaker))

    await meetingScreen(page).tab('Саммари').press('Enter')
    const templates = page.locator('main .chip[aria-pressed]')
    expect(await colour(templates.nth(0))).not.toBe(await colour(templates.nth(1)))

    await page.getByRole('combobox', { name: 'Проект' }).press('ArrowDown')
    // The highlighted option is told by its outline, so a background comparison is not used here.
    await expect(page.locator('.sel-item.hl')).toHaveCSS('outline-style', 'solid')
    await page.keyboard.press('Escape')

    await button(page, 'Поиск').press('Enter')
    await page.getByRole('search').getByRole('textbox').fill('релиз')
    await expect(page.locator('mark').first()).toBeVisible()
    expect(await colour(page.locator('mark'))).not.toBe(await colour(page.locator('.search-hit')))
  }
})

test('an answer is read once, when it is complete, and an old chat is not read at all', async ({
  page,
  kelo,
  backend,
}) => {
  const app = await kelo.launch()
  // Consent is given beforehand, so no dialog comes between the question and its answer.
  await signIn(page, app, backend.addAccount({ hasCloudConsent: true }))
  const agent = agentPanel(page)
  await agent.open()
  // Started once the panel is open, so that whatever its opening announces is not counted.
  const heard = await listen(page)

  // Three pieces with Markdown in them. They must be heard as one text, without the asterisks.
  backend.agent.reply({
    answer: ['Релиз в пятницу, ', '**вечером**.\n\n', '- Анна готовит письмо'],
  })
  await agent.ask('Когда релиз?')
  // Marks the end of the stream: the answer is no longer busy.
  await expect(agent.last.locator('[aria-busy=false]')).toBeVisible()
  await expect.poll(heard).toEqual([expect.stringMatching(/^Релиз в пятницу, вечером\.\s+Анна/)])

  await agent.button('История чатов').click()
  // A new chat takes the old one off the screen, so that choosing it from the history has to show
  // it afresh.
  await agent.button('+ Новый чат').click()
  await agent.button('История чатов').click()
  await agent.button(/^Когда релиз/).click()
  await expect(agent.last).toContainText('Анна готовит письмо')
  // Still the one announcement from before: the reopened answer is visible but was not read out.
  expect(await heard()).toHaveLength(1)
})
