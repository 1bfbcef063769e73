/*
 * Drives the real window through its breakpoints and reads back the computed grid, so a change of
 * a column width or breakpoint has to be made here too. The three tracks are side bar, main screen
 * and agent. The second test takes the narrowest main column, 360px, and checks that the title and
 * tabs still work there.
 */
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'

test('the columns follow the window, and the agent covers the screen where it has no room', async ({
  kelo,
  page,
}) => {
  await kelo.launch()
  const viewport = page.locator('.main-viewport')

  async function expectColumns(width: number, columns: number[]) {
    await page.setViewportSize({ width, height: 560 })
    const pixels = columns.map((column) => `${column}px`).join(' ')
    await expect(page.locator('.app')).toHaveCSS('grid-template-columns', pixels)
    // A scroll width equal to the window's proves that nothing spills out sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }

  await expectColumns(719, [60, 659, 0])
  await expectColumns(720, [248, 472, 0])

  await page.getByRole('button', { name: 'Открыть агента' }).click()
  await expectColumns(944, [248, 360, 336])
  await expect(viewport).toBeVisible()
  // One pixel less and 248 + 360 + 336 = 944 no longer fits: the agent's track drops to 0 and it
  // covers the main screen.
  await expectColumns(943, [248, 695, 0])
  await expect(viewport).toBeHidden()

  await page.keyboard.press('Control+k')
  await expect(viewport.locator('[data-screen=search]')).toBeVisible()
})

test("a meeting's notes in the narrowest column keep the title whole and every tab in reach", async ({
  kelo,
  page,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'audio' })
  await page.reload()
  await openMeeting(page, app, meeting)
  await page.getByRole('tab', { name: 'Заметки' }).click()
  await page.setViewportSize({ width: 944, height: 800 })
  await page.getByRole('button', { name: 'Открыть агента' }).click()
  await expect(page.locator('.app')).toHaveCSS('grid-template-columns', '248px 360px 336px')

  const oneLine = '38px'
  await expect(page.getByRole('heading', { level: 1 })).toHaveCSS('height', oneLine)
  // One wheel turn may not reach the last tab, so hover and scroll repeat together. The short
  // inner timeout leaves time for further tries.
  await expect(async () => {
    await page.getByRole('tab', { name: 'Заметки' }).hover()
    await page.mouse.wheel(200, 0)
    await expect(page.getByRole('tab', { name: 'Аудио' })).toBeInViewport({
      ratio: 0.99,
      timeout: 1000,
    })
  }).toPass()

  await page.getByRole('button', { name: 'действия с записью' }).click()
  await page.getByRole('menuitem', { name: 'Переименовать запись' }).click()
  await page.keyboard.type('Название, которое в этой колонке не умещается в одну строку')
  const tab = page.getByRole('tab', { name: 'Транскрипт' })
  // Long enough for the title to be saved, and to take a second line above the tabs.
  await tab.click({ delay: 300 })
  await expect(tab).toHaveAttribute('aria-selected', 'true')
})
