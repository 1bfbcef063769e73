import type { CalendarConnectRequest } from '@kelo/validation'
import { expect, type Locator, type Page } from '@playwright/test'
import { addDays, startOfWeekMonday } from '../../../src/shared/localDays.ts'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { named } from '../support/controls.ts'

// Read once, so that a test which runs over Sunday's midnight keeps to one week.
const LAST_MONDAY = addDays(startOfWeekMonday(new Date()), -7)

/** An hour of last week, all of which is past whenever the test runs. Monday is day 0. */
export function lastWeek(day: number, hour: number): number {
  return addDays(LAST_MONDAY, day).setHours(hour)
}

/** The calendar screen and its controls, by their Russian names. */
export function calendarScreen(page: Page) {
  const grid = page.getByRole('region', { name: 'Неделя' })
  const button = named('button', page)
  const block = (name: string | RegExp) => grid.getByRole('button', { name })

  /** A scroll is reported a frame later, and would close a popover that had opened in between. */
  async function focus(target: Locator) {
    await target.focus()
    await page.evaluate(
      () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
    )
  }

  const loaded = () => expect(grid).toHaveAttribute('aria-busy', 'false')

  async function open() {
    await page.locator('[data-coach=calendar]').click()
    await loaded()
  }

  async function goToLastWeek() {
    const monday = grid.locator(`[data-day="${formatDate(LAST_MONDAY)}"]`)
    do {
      await button('Предыдущая неделя').click()
      await loaded()
    } while ((await monday.count()) === 0)
  }

  return {
    grid,
    button,
    block,
    blocks: grid.getByRole('button'),
    popover: page.locator('.anchored-popover'),
    focus,
    open,
    goToLastWeek,

    async openLastWeek() {
      await open()
      await goToLastWeek()
    },

    async select(name: string | RegExp) {
      // Until its events are read, a linked meeting stands in a block that is about to be replaced.
      await loaded()
      await focus(block(name))
      await page.keyboard.press('Enter')
    },
  }
}

export const addDialog = (page: Page) => page.getByRole('dialog', { name: 'Добавить календарь' })

export async function openAddDialog(page: Page) {
  const { button } = calendarScreen(page)
  await button('Календари').click()
  await button('Добавить календарь').click()
}

export async function submitCalendar(page: Page, request: CalendarConnectRequest, name = '') {
  const field = (label: string) => addDialog(page).getByLabel(label)
  await field('Название').fill(name)
  if (request.transport === 'ics') {
    await page.getByRole('radio', { name: 'ICS' }).click()
    await field('Ссылка на календарь').fill(request.url)
  } else {
    await page.getByRole('radio', { checked: true }).press('ArrowRight')
    await field('Адрес сервера').fill(request.serverUrl)
    await field('Логин').fill(request.username)
    await field('Пароль приложения').fill(request.password)
  }
  await page.keyboard.press('Enter')
}
