/*
 * Tests the search from the query to the opened entry. Entries are seeded with known titles, texts
 * and tags, the page is reloaded, and queries are typed into the field while the hits, marks and
 * status line are compared. The scope matters throughout: a search begun inside a project stays
 * there until it is widened. The last test uses queries full of signs that a database pattern, a
 * template or HTML would read as commands.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { seedDocument, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { card, sidebar } from './screen.ts'

const found = (page: Page) => page.locator('.search-hit-title')
const field = (page: Page) => page.getByRole('search').getByRole('textbox')

test('finds text, titles and tags in one project and in all', async ({ kelo, page }) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { project: 'Работа' })
  await app.bridge.kelo.setMeetingTags({ meetingId: meeting.id, tags: ['еженедельно'] })
  // The sentence is 25 characters long, so there are 625 on either side of the phrase, enough for
  // the fragment to be cut at both ends.
  const filler = 'Потом говорили о разном. '.repeat(25)
  const text = `${filler}Бюджет на кухню мал. ${filler}`
  await seedDocument(kelo, app, { title: 'Ремонт', project: 'Дом', text })
  await page.reload()

  await button(page, 'Работа').click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('бюджет')
  // "Ремонт" holds the word as well but lies in another project, so one hit shows that the search
  // kept to the open one.
  await expect(found(page)).toHaveText(['Планёрка'])
  await expect(page.getByRole('main').getByRole('status')).toHaveText('1 совпадение в 1 записи')
  await expectAccessible(found(page))

  await field(page).fill('кухню')
  await expect(page.getByText('В проекте «Работа» ничего не нашлось.')).toBeVisible()
  await expectAccessible(button(page, 'Искать во всех проектах'))
  await button(page, 'Искать во всех проектах').click()
  // The hit must sit near the start of its fragment, at most 90 characters after the first
  // ellipsis, so that it can be seen without opening the entry.
  await expect(page.locator('.search-fragment')).toHaveText(/….{1,90}Бюджет на кухню.{1,200}…$/)

  await field(page).fill('БЮДЖЕТ')
  // Now that the search covers both projects, each entry gives one mark, and the case of the query
  // does not matter.
  await expect(page.locator('mark')).toHaveText([/^бюджет$/i, /^бюджет$/i])
  await field(page).fill('ремон')
  await expect(found(page)).toHaveText(['Ремонт'])
  // Tags are found by a part of their name, as titles are.
  await field(page).fill('еженед')
  await expect(found(page)).toHaveText(['Планёрка'])

  await button(sidebar(page), 'Все записи').click()
  // Pressing a tag on a card leads to the entries with that tag, with no query typed.
  await button(card(page, 'Планёрка'), 'еженедельно').click()
  await expect(page.getByRole('main').getByRole('status')).toHaveText('1 запись по тегам')
  await found(page).click()
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Планёрка')

  await page.reload()
  await button(sidebar(page), 'Поиск').click()
  await expectAccessible(button(page, 'кухню'))
  // The recent queries have outlived the reload, and pressing one runs it again.
  await button(page, 'кухню').click()
  await page.locator('.search-fragment').click()
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Ремонт')
  await button(sidebar(page), 'Поиск').click()
  await button(page, 'Очистить').click()
  await expect(page.getByText('Здесь появятся ваши недавние запросы')).toBeVisible()
})

test('the results stay when their project gets another name', async ({ kelo, page }) => {
  const app = await kelo.launch()
  await seedDocument(kelo, app, { title: 'Ремонт', project: 'Дом', text: 'Кухня' })
  await page.reload()
  await button(page, 'Дом').click()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('кухня')
  await expect(found(page)).toHaveText(['Ремонт'])

  await page.locator('.project-row', { hasText: 'Дом' }).hover()
  await button(page.locator('.project-row', { hasText: 'Дом' }), 'Действия с проектом').click()
  await page.getByRole('menuitem', { name: 'Переименовать' }).click()
  await page.keyboard.type('Дача')
  await page.keyboard.press('Enter')
  // The scope follows the project to its new name, and the hits stay without the query being typed
  // again.
  await expect(page.getByRole('search').getByRole('combobox')).toHaveText('Дача')
  await expect(found(page)).toHaveText(['Ремонт'])
})

test('searches in English, and takes signs and markup for plain text', async ({ kelo, page }) => {
  const app = await kelo.launch({ locale: 'en', theme: 'light' })
  // The title carries template syntax as well, and the button's label must repeat it letter by
  // letter instead of filling it in.
  const title = 'Up 50% ("draft") <b>now</b> $t(clear) {{term}}'
  await seedDocument(kelo, app, { title, text: 'We postponed the release.' })
  // Were `%` taken as a wildcard, "0%" would match this title too.
  await seedDocument(kelo, app, { title: 'Up 500', text: 'Nothing of note.' })
  await page.reload()
  await expect(button(page, `Open entry "${title}"`)).toBeVisible()
  await button(page, 'Search').click()

  for (const query of ['0%', '("', '<b>', 'postponed the']) {
    await field(page).fill('')
    await field(page).fill(query)
    await expect(found(page)).toHaveText([title])
    // The four queries find the same title, so the marked text is what shows that the results
    // belong to the current one.
    await expect(page.locator('mark')).toHaveText([query])
  }
  await field(page).fill('<i>"%_')
  await expect(page.getByRole('heading', { name: 'No matches for "<i>"%_"' })).toBeVisible()
})
