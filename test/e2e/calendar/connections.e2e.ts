import { anEvent } from '../../support/calendar/events.ts'
import { settingsDialog } from '../settings/dialog.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import { addDialog, calendarScreen, lastWeek, openAddDialog, submitCalendar } from './screen.ts'

const events = (title: string) => [anEvent({ title, start: lastWeek(2, 10) })]

test('calendars are added, hidden, renamed, refreshed and deleted', async ({
  kelo,
  page,
  calendars,
}) => {
  const app = await kelo.launch()
  const { openLastWeek, button, block, blocks, popover } = calendarScreen(page)
  const settings = settingsDialog(page)
  await openLastWeek()
  await expect(page.getByRole('status')).toHaveText('На этой неделе событий нет')
  await expectAccessible(page.getByRole('status'))

  const work = await calendars.account(events('Планёрка'))
  for (const [name, { request }] of [
    ['Работа', work],
    ['Дом', await calendars.feed(events('Ужин'))],
  ] as const) {
    await openAddDialog(page)
    await submitCalendar(page, request, name)
    await expect(block(name)).toBeVisible()
    await expect(button('Календари')).toBeFocused()
  }

  await settings.open('Календарь')
  for (const [name, { request }] of [
    ['Клуб', await calendars.account(events('Шахматы'))],
    ['Спорт', await calendars.feed(events('Бассейн'))],
  ] as const) {
    await settings.button('Добавить календарь').click()
    await submitCalendar(page, request, name)
    await expect(settings.dialog.getByRole('listitem').last()).toContainText(name)
    await expect(settings.button('Добавить календарь')).toBeFocused()
    await expect(block(name)).toBeVisible()
  }

  const rename = settings.button('Переименовать календарь «Работа»')
  await rename.click()
  await settings.field('Название календаря').fill('Забыть')
  await expectAccessible(settings.field('Название календаря'))
  await page.keyboard.press('Escape')
  await expect(rename).toBeFocused()
  await page.keyboard.press('Enter')
  await settings.field('Название календаря').fill('Офис')
  await page.keyboard.press('Enter')
  await expect(settings.button('Переименовать календарь «Офис»')).toBeFocused()

  // What is pressed next keeps the focus as the typed name is saved.
  await settings.button('Переименовать календарь «Дом»').click()
  await settings.field('Название календаря').fill('Семья')
  await settings.button('Добавить календарь').click()
  await expect(settings.dialog).toContainText('Семья')
  await expect(addDialog(page).locator(':focus')).toBeVisible()
  await page.keyboard.press('Escape')

  await work.setEvents(events('Ретро'))
  await settings.button('Обновить календарь «Офис»').click()
  await expect(block('Ретро, Офис')).toBeVisible()

  await settings.button('Удалить календарь «Клуб»').click()
  await expectAccessible(button('Удалить'))
  await button('Удалить').click()
  await expect(settings.dialog.getByRole('listitem')).toHaveCount(3)
  await settings.close()
  await expect(blocks).toHaveCount(3)

  await button('Календари').press('Enter')
  await expect(popover.getByRole('checkbox', { name: 'Офис example.com' })).toBeFocused()
  await page.keyboard.press('Space')
  await page.keyboard.press('Escape')
  await expect(button('Календари')).toBeFocused()
  await expect(block('Ретро')).toBeHidden()

  await app.quit()
  await kelo.launch()
  await openLastWeek()
  await expect(blocks).toHaveCount(2)
  await button('Календари').click()
  await popover.getByText('Офис').click()
  await expect(block('Ретро')).toBeVisible()
})

test('each refusal has its own text, and gives away nothing that was typed', async ({
  kelo,
  page,
  calendars,
  backend,
}) => {
  const pageLog: string[] = []
  page.on('console', (line) => pageLog.push(line.text()))
  const { bridge } = await kelo.launch()
  const { open, button, popover } = calendarScreen(page)
  const alert = addDialog(page).getByRole('alert')
  await open()
  await openAddDialog(page)

  const { request: account } = await calendars.account()
  await submitCalendar(page, { ...account, password: 'typed-password' })
  await expect(alert).toHaveText('Логин или пароль приложения не подошёл')
  await expect(page.getByLabel('Пароль приложения')).toBeFocused()
  await expect(page.getByLabel('Пароль приложения')).toBeEmpty()
  await expect(page.getByLabel('Логин')).toHaveValue(account.username)
  await expectAccessible(alert)

  await submitCalendar(page, { transport: 'ics', url: 'http://example.com/typed-token.ics' })
  await expect(alert).toHaveText('Поддерживаются только защищённые адреса (https)')
  await submitCalendar(page, { transport: 'ics', url: 'https://127.0.0.1/typed-token.ics' })
  await expect(alert).toHaveText('Этот адрес недоступен для подключения')

  for (let count = 0; count < 10; count += 1) await calendars.connectFeed(bridge.keloCalendar)
  const eleventh = await calendars.feed()
  await submitCalendar(page, eleventh.request, 'typed-name')
  await expect(alert).toContainText('можно подключить не больше 10 календарей')

  await page.keyboard.press('Escape')
  await button('Календари').click()
  await expect(popover).toContainText('Достигнут лимит: 10 календарей')
  await button('Добавить календарь').press('Enter')
  await expectAccessible(popover)
  await expect(addDialog(page)).toBeHidden()

  await expect
    .poll(() => usageEvents(backend, /^calendar_/))
    .toEqual([
      'calendar_connect_failed_auth',
      'calendar_connect_failed_address',
      'calendar_connect_failed_address',
      'calendar_limit_reached',
    ])
  const told = [kelo.log(), ...pageLog, JSON.stringify(backend.events())].join('\n')
  for (const typed of ['typed-', account.serverUrl, account.username, eleventh.token]) {
    expect(told).not.toContain(typed)
  }
})

test('a calendar that stops answering keeps its events, and says so until it is back', async ({
  kelo,
  page,
  calendars,
}) => {
  const { bridge } = await kelo.launch()
  const feed = await calendars.connectFeed(bridge.keloCalendar, events('Планёрка'), {
    name: 'Работа',
  })
  const { openLastWeek, button, block } = calendarScreen(page)
  const settings = settingsDialog(page)
  const notice = page.getByRole('status').filter({ hasText: 'Календарь «Работа» не обновляется' })
  await openLastWeek()

  feed.failWith(503)
  await settings.open('Календарь')
  await settings.button('Обновить календарь «Работа»').click()
  await expect(settings.dialog.getByRole('listitem')).toContainText('Ошибка')
  await expectAccessible(settings.dialog)
  await settings.close()
  await expectAccessible(notice)
  await expect(block('Планёрка')).toBeVisible()

  feed.failWith()
  const release = feed.hold()
  await button('Обновить календарь «Работа»').click()
  await expect(button('Обновление…')).toBeDisabled()
  release()
  await expect(notice).toBeHidden()
})
