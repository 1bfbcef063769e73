import fs from 'node:fs'
import type { Page } from '@playwright/test'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { anEvent } from '../../support/calendar/events.ts'
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { confirmImport, importDialog } from '../support/imports.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeeting } from '../support/meetings.ts'
import {
  recordUntil,
  startRecording,
  stopRecording,
  WHOLE_SCRIPT_SEC,
} from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { calendarScreen, lastWeek } from './screen.ts'

const chip = (page: Page) => page.locator('.event-chip')

async function chooseOnChip(page: Page, name: string) {
  await chip(page).press('Enter')
  await page.getByRole('menuitem', { name }).press('Enter')
}

test('a recording is linked from its chip, found in its week and unlinked there', async ({
  kelo,
  page,
  calendars,
  backend,
}) => {
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge
  const [gone, ...lasting] = ['Отменится', 'Займут', 'Ретро'].map((title, index) =>
    anEvent({ uid: title, title, start: lastWeek(1, 11 + index) }),
  )
  const feed = await calendars.connectFeed(keloCalendar, [gone ?? '', ...lasting], {
    name: 'Работа',
  })
  const { connectionId } = feed
  const call = await seedMeeting(kelo, app, {
    title: 'Звонок',
    startedAtMs: lastWeek(1, 9),
    upTo: 'text',
  })
  const rival = await seedDocument(kelo, app, { title: 'Соперник', text: 'Текст' })
  await signIn(page, app, backend.addAccount())
  const { button, block, popover, select } = calendarScreen(page)
  const option = (name: string) => page.getByRole('option', { name })

  await openMeeting(page, app, call)
  await chooseOnChip(page, 'Привязать к событию')
  await app.host.push('kelo:openMeeting', call.id)
  await expect(page.getByRole('dialog')).toBeHidden()
  await chooseOnChip(page, 'Привязать к событию')
  await expect(page.getByRole('dialog')).toHaveAccessibleDescription(/^События календаря за/)
  await expect(page.getByRole('option')).toHaveText([/Отменится/, /Займут/, /Ретро/])

  // Both change behind the open picker.
  await feed.setEvents(lasting)
  await keloCalendar.refresh({ connectionId })
  await keloCalendar.linkMeeting({ meetingId: rival.id, connectionId, eventId: 'Займут' })
  for (const [title, refusal] of [
    ['Отменится', 'Событие больше не найдено в календаре. Выберите другое'],
    ['Займут', 'К этому событию уже привязана другая встреча'],
  ] as const) {
    await option(title).click()
    await button('Привязать').click()
    await expect(page.getByRole('alert')).toHaveText(refusal)
  }
  await expectAccessible(page.getByRole('alert'))
  expect((await storedMeeting(app, call))?.calendarEventId).toBeUndefined()

  await option('Займут').press('ArrowDown')
  await page.keyboard.press('Space')
  await button('Привязать').press('Enter')
  await expect(chip(page)).toHaveText('Ретро 13:00–14:00')
  await expect(chip(page)).toBeFocused()

  // The highlight lasts only a moment, so the page watches for it.
  const highlighted = await page.evaluateHandle(() => {
    const names: unknown[] = []
    const note = () => names.push(document.querySelector('.highlighted')?.ariaLabel)
    new MutationObserver(note).observe(document.body, { subtree: true, childList: true })
    return names
  })
  await chooseOnChip(page, 'Открыть в календаре')
  const linked = '13:00 - 14:00, Ретро, Работа, есть запись, есть текст'
  await expect(block(linked)).toBeInViewport()
  expect(await highlighted.jsonValue()).toContainEqual(expect.stringContaining('Ретро'))
  await expect(block('Звонок')).toBeHidden()
  await expect(page.locator('.highlighted')).toBeHidden()

  await select(linked)
  await expect(popover).toHaveAccessibleDescription(/13:00 - 14:00/)
  await expect(popover).toContainText('ЗаписьЗвонок')
  await expectAccessible(popover)
  await button('Отвязать от события').press('Enter')
  await expect(block('Запись: Звонок, 09:00')).toBeVisible()
  await expect(button('Приложить файл')).toBeVisible()
  await expect(button('Закрыть')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(block(/Ретро, Работа$/)).toBeFocused()
})

test('a past event takes an existing meeting, a medium or a note', async ({
  kelo,
  page,
  calendars,
}) => {
  const app = await kelo.launch()
  const longTitle = `Выезд ${'команды '.repeat(50)}`.trim()
  await calendars.connectFeed(app.bridge.keloCalendar, [
    anEvent({ title: 'Ретро', start: lastWeek(0, 12) }),
    anEvent({ title: 'Демо', start: lastWeek(1, 12) }),
    anEvent({ title: '', start: lastWeek(2, 12) }),
    anEvent({ title: longTitle, start: lastWeek(3, 12), minutes: 30 * 60 }),
  ])
  await seedMeeting(kelo, app, { title: 'Звонок', startedAtMs: lastWeek(0, 9), upTo: 'audio' })
  await page.reload()
  const { openLastWeek, button, block, select } = calendarScreen(page)

  await openLastWeek()
  await select('Ретро')
  await button('Привязать запись или документ').press('Enter')
  await expect(page.getByRole('option', { name: 'Звонок' })).toBeFocused()
  await page.keyboard.press('Enter')
  await button('Привязать').press('Enter')
  await expect(block(/Ретро.*есть запись$/)).toBeFocused()
  await expect(block('Звонок')).toBeHidden()

  await app.host.willAnswer('pickFile', writeSampleRecording(kelo.scratch('demo.wav')))
  await select('Демо')
  await button('Приложить файл').click()
  await expect(importDialog(page)).toContainText(/Демо · .*, 12:00-13:00/)
  await expectAccessible(importDialog(page))
  await confirmImport(page)
  await expect(block(/Демо.*есть запись, есть текст$/)).toBeVisible()

  fs.writeFileSync(kelo.scratch('план.md'), 'План выезда')
  await app.host.willAnswer('pickFile', kelo.scratch('план.md'))
  await select('Событие календаря')
  await button('Приложить файл').click()
  await expect(importDialog(page)).toContainText(/Событие календаря · .*, 12:00-13:00/)
  await page.keyboard.press('Escape')

  // Both its title and its length are more than a note may have.
  await app.host.willAnswer('pickFile', kelo.scratch('план.md'))
  await select('12:00 - 00:00, Выезд')
  await button('Приложить файл').click()
  await expect(importDialog(page)).toContainText('12:00-18:00')
  await confirmImport(page)
  await expect(chip(page)).toHaveText(`${longTitle} 12:00–18:00`)
  await chooseOnChip(page, 'Отвязать от события')
  await expect(chip(page)).toHaveText('Без события')
  await expect(chip(page)).toBeFocused()
})

test('a note gets a time, shows on the grid, and leaves it again', async ({ kelo, page }) => {
  const app = await kelo.launch()
  const path = kelo.scratch('note.md')
  fs.writeFileSync(path, 'Текст')
  const date = formatDate(new Date(lastWeek(2, 12)))
  const note = await app.bridge.kelo.addNote({ path, title: 'Созвон', project: 'Найм', date })
  await page.reload()
  const { openLastWeek, button, select } = calendarScreen(page)

  await openMeeting(page, app, note)
  await button('Показать в календаре').click()
  await page.getByRole('spinbutton').press('ArrowUp')
  await button('Сохранить').click()
  await expect(button('10:00–11:05')).toBeFocused()

  await chooseOnChip(page, 'Открыть в календаре')
  await select('Документ: Созвон, 10:00 - 11:05')
  await expectAccessible(button('Открыть документ'))
  await button('Открыть документ').click()
  await button('10:00–11:05').click()
  await expect(button('Сохранить')).toBeDisabled()
  await button('Убрать из календаря').click()
  await expect(button('Показать в календаре')).toBeVisible()

  await openLastWeek()
  await expect(page.getByRole('status')).toHaveText('На этой неделе событий нет')
})

test('a recording made during an event takes its title, its count and its attendees', async ({
  kelo,
  page,
  calendars,
}) => {
  const app = await kelo.launch()
  const attendees = ['Анна', 'Борис'].map((name, index) => ({
    name,
    email: `${index}@example.com`,
  }))
  await calendars.connectFeed(app.bridge.keloCalendar, [
    anEvent({ title: 'Бюджет проекта', start: Date.now() - 60_000, attendees }),
  ])

  await startRecording(page)
  await expect(page.locator('.rec-option > input')).toHaveValue('Бюджет проекта')
  await expect(page.getByRole('spinbutton')).toHaveValue('2')
  await recordUntil(page, WHOLE_SCRIPT_SEC)
  await stopRecording(page)

  const stored = async () => (await app.bridge.kelo.listMeetings())[0]
  await expect
    .poll(stored, { timeout: 60_000 })
    .toMatchObject({ title: 'Бюджет проекта', participantCount: 2, diarizationStatus: 'done' })
  await page.getByRole('complementary').getByRole('button', { name: 'Бюджет проекта' }).click()
  await expect(chip(page)).toContainText('Бюджет проекта')

  await page.getByRole('combobox', { name: 'имя спикера' }).first().click()
  await expect(page.getByRole('option')).toHaveText(['Анна', 'Борис'])
  await expectAccessible(page.getByRole('listbox'))
  await page.getByRole('option', { name: 'Борис' }).click()
  await expect.poll(async () => (await stored())?.speakers[0]?.name).toBe('Борис')
})
