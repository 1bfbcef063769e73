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
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }

  await expectColumns(719, [60, 659, 0])
  await expectColumns(720, [248, 472, 0])

  await page.getByRole('button', { name: 'Открыть агента' }).click()
  await expectColumns(944, [248, 360, 336])
  await expect(viewport).toBeVisible()
  await expectColumns(943, [248, 695, 0])
  await expect(viewport).toBeHidden()

  await page.keyboard.press('Control+k')
  await expect(viewport.locator('[data-screen=search]')).toBeVisible()
})
