/*
 * Tests the library screen in the launched app: renaming and tagging cards, and creating, renaming
 * and deleting projects. Meetings are seeded behind the page's back, so a reload follows before
 * the list is used. Results are checked on the screen, in the meetings folder through
 * `storedMeetings`, and after a quit and a new launch, which shows what was really stored. The
 * tests run as one long session, so later steps rely on names given earlier.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { seedDocument, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { card, sidebar } from './screen.ts'

const titles = (page: Page) => page.locator('.meeting-card-title')

/**
 * `hasText` matches any part of the row's text in any case, so no project name in a test may be
 * part of another.
 */
const openMenuOf = (page: Page, project: string) =>
  button(page.locator('.project-row', { hasText: project }), 'Действия с проектом').click()

async function chooseForProject(page: Page, project: string, item: string) {
  await openMenuOf(page, project)
  await page.getByRole('menuitem', { name: item }).click()
}

/** The project's folder and the heading of each meeting on disk. */
function storedMeetings(meetingsDir: string): string[] {
  // A file `дом/…/meeting.md` headed `# Ремонт` becomes "дом: Ремонт". The list is sorted because
  // the order of the found files carries no meaning.
  return fs
    .globSync('**/meeting.md', { cwd: meetingsDir })
    .map((file) => {
      const heading = fs.readFileSync(path.join(meetingsDir, file), 'utf8').match(/^# (.+)$/m)
      return `${file.split(path.sep)[0]}: ${heading?.[1]}`
    })
    .sort()
}

/** The files follow the list in the background, and can move while they are being read. */
const expectStored = (meetingsDir: string, meetings: string[]) =>
  expect(() => expect(storedMeetings(meetingsDir)).toEqual(meetings)).toPass()

test('a card is renamed and tagged in place, and opens only when it is meant to', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch({ theme: 'light' })
  await expect(page.getByText('Здесь появятся ваши записи')).toBeVisible()
  const other = await seedDocument(kelo, app, { title: 'Смета', text: 'Текст' })
  // This gives the tag to the other entry, and it is what the first card is offered as a
  // suggestion later on.
  await app.bridge.kelo.setMeetingTags({ meetingId: other.id, tags: ['бюджет'] })
  await seedMeeting(kelo, app, { startedAtMs: Date.now() + 60_000 })
  await page.reload()
  await expect(card(page, 'Планёрка')).toContainText('2 участника')
  await expectAccessible(card(page, 'Планёрка'))

  await button(page, 'Открыть запись «Планёрка»').focus()
  // Tab goes from the card's open button to its rename button. Typing then replaces the whole old
  // name, and the spaces around the new one are cut off.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.keyboard.type(' Итоги недели ')
  await page.keyboard.press('Enter')
  // The locator is resolved at each use, so it also finds the card after the app is launched
  // again.
  const renamed = card(page, 'Итоги недели')
  await expect(button(renamed, 'переименовать запись')).toBeFocused()

  // A selection that is dragged out of the field, and a press beside the confirmation.
  await page.keyboard.press('Enter')
  await expectAccessible(renamed.getByRole('textbox'))
  // When a press starts in the field and ends on the card, the browser sends the click to the
  // card, their common ancestor. It must not open the entry.
  await renamed.getByRole('textbox').dragTo(renamed, { targetPosition: { x: 30, y: 30 } })
  await page.keyboard.press('Escape')
  await button(renamed, 'удалить запись').click()
  // The press beside the dialog closes it and does nothing more: the card is still there for the
  // next steps.
  await page.mouse.click(5, 400)
  await expect(page.getByRole('dialog')).toBeHidden()

  // The suggestion lies over the next card.
  await button(renamed, 'Добавить тег').click()
  await expectAccessible(renamed.locator('.tag-suggest-item'))
  await renamed.locator('.tag-suggest-item').click()
  await expect(renamed.locator('.tag')).toHaveText(['бюджет'])
  await button(renamed, 'бюджет').press('Enter')
  await renamed.getByRole('textbox').fill('бюджет года')
  await page.keyboard.press('Enter')
  await expect(renamed.locator('.tag')).toHaveText(['бюджет года'])

  // Twelve tags is the limit, so the add button of this card has to explain itself by its
  // description.
  const tags = Array.from({ length: 12 }, (_, index) => `тег ${index}`)
  await app.bridge.kelo.setMeetingTags({ meetingId: other.id, tags })
  await app.quit()
  await kelo.launch()
  await expect(renamed.locator('.tag')).toHaveText(['бюджет года'])
  await button(renamed, 'Открыть запись «Итоги недели»').press('Space')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Итоги недели')
  await button(sidebar(page), 'Все записи').click()
  await button(card(page, 'Смета'), 'Изменить').click()
  await expect(button(page, 'тег')).toHaveAccessibleDescription('Не больше 12 тегов')
  // The corner of the card holds no button, so the press there opens the entry.
  await card(page, 'Смета').click({ position: { x: 5, y: 5 } })
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Смета')
})

test('projects are created, renamed and deleted, and a deletion takes nothing else', async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  for (const [title, project] of [
    ['План', 'Работа'],
    ['Отчёт', 'Работа'],
    ['Ремонт', 'Дом'],
  ] as const) {
    await seedDocument(kelo, app, { title, project, text: 'Текст' })
  }
  await page.reload()

  await button(page, 'Новый проект').click()
  await page.keyboard.type('Учёба')
  await expectAccessible(page.locator('input:focus'))
  await page.keyboard.press('Enter')
  // A new project is opened at once, and being empty it shows this hint.
  await expect(page.getByText('В папке «Учёба» пока нет записей')).toBeVisible()

  await button(page, 'Работа').click()
  await chooseForProject(page, 'Работа', 'Переименовать')
  // No Enter follows: the name is committed when the next press takes the focus away.
  await page.keyboard.type('Офис')
  // The press that leaves the name still does what it says.
  await openMenuOf(page, 'Дом')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Офис')
  await expect(page.getByRole('menu')).toBeVisible()
  await page.keyboard.press('Escape')

  await button(card(page, 'План'), 'удалить запись').click()
  await button(page.getByRole('dialog'), 'Удалить').click()
  await expect(titles(page)).toHaveText(['Отчёт'])
  // The folders are named in lower case, and the renamed project's folder has moved along with its
  // meeting.
  await expectStored(kelo.meetingsDir, ['дом: Ремонт', 'офис: Отчёт'])

  await chooseForProject(page, 'Офис', 'Удалить')
  await expect(page.getByRole('dialog')).toContainText('«Офис» и ВСЕ его записи будут удалены')
  await button(page.getByRole('dialog'), 'Удалить').click()
  await expect(titles(page)).toHaveText(['Ремонт'])
  await expectStored(kelo.meetingsDir, ['дом: Ремонт'])
  // `storedMeetings` sees only meeting files and would miss an empty folder left behind, so the
  // folder itself is checked too.
  await expect.poll(() => fs.readdirSync(kelo.meetingsDir)).not.toContain('офис')

  await app.quit()
  await kelo.launch()
  // Each row reads as the name and its number of entries, so "Учёба0" is a project kept with
  // nothing in it.
  await expect(page.locator('.project-row')).toHaveText(['Дом1', 'Учёба0'])
})
