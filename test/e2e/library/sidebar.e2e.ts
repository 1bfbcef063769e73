/*
 * Tests the sidebar in its two shapes, a full panel and a narrow rail, and the account menu inside
 * it. The first test drags, collapses and squeezes the panel and checks that its chosen width
 * comes back each time. The second signs in and then goes through the menu by keyboard, where each
 * key depends on the focus left by the one before.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { button, pressKeys } from '../support/controls.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { sidebar } from './screen.ts'

test('the sidebar is resized, collapsed and squeezed, and works as a rail', async ({
  kelo,
  page,
}) => {
  // The platform is fixed because the shortcut's label is checked and should not depend on the
  // machine running the test.
  await kelo.launch({ platform: 'win32', locale: 'en' })
  const expectWidth = (width: number) => expect(sidebar(page)).toHaveCSS('width', `${width}px`)
  await expect(button(page, 'Search')).toContainText('Ctrl+K')
  await expect(button(page, 'Search')).toHaveAttribute('aria-keyshortcuts', 'Control+K')

  await sidebar(page).getByRole('separator').hover()
  await page.mouse.down()
  await page.mouse.move(600, 300, { steps: 3 })
  await page.mouse.up()
  // The pointer went to 600, but the panel stops at 380, its upper bound.
  await expectWidth(380)

  await button(page, 'Collapse panel').click()
  await expectWidth(60)
  for (const mark of ['record', 'import', 'search', 'calendar', 'projects', 'account']) {
    await expect(page.locator(`[data-coach=${mark}]`)).toBeInViewport({ ratio: 1 })
  }
  await button(page, 'Kelo - Expand panel').click()
  // Expanding brings back the dragged width.
  await expectWidth(380)

  await page.setViewportSize({ width: 620, height: 560 })
  // A narrow window forces the rail by itself. This must not overwrite the chosen width, which
  // returns when the window grows again.
  await expectWidth(60)
  await button(page, 'New project').click()
  await expect(button(page, 'Create project')).toBeDisabled()
  await page.keyboard.type('Hiring')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Hiring')
  await button(page, 'Hiring').hover()
  // In the rail the tip gives the project's name and its number of entries.
  await expect(page.locator('.tip')).toHaveText('Hiring · 0')
  await expectAccessible(page.locator('.tip'))

  await page.setViewportSize({ width: 1280, height: 800 })
  await expectWidth(380)
})

test('the account menu works from the keyboard: theme, news, contacts and signing out', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  await signIn(page, app, backend.addAccount())
  const row = button(page, 'Аккаунт')

  await row.press('Enter')
  await expectAccessible(button(page, 'Выйти'))
  await pressKeys(page, 'Tab', 'Tab', 'Enter')
  // The button stays focused after the press, though its name now tells the new theme.
  await expect(button(page, 'Тема: светлая')).toBeFocused()
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light')

  await pressKeys(page, 'Tab', 'Enter')
  const news = page.getByRole('dialog', { name: 'Что нового?' })
  await expect(news.getByRole('heading', { level: 3 }).last()).toHaveText('15 сентября 2026 г.')
  await expect(button(news, 'Закрыть')).toBeFocused()
  await pressKeys(page, 'Escape')
  // The news was opened from within the menu, yet the focus returns to the account row, and so the
  // next Enter opens the menu again.
  await expect(row).toBeFocused()

  await pressKeys(page, 'Enter')
  const learnMore = button(page, 'Узнать больше')
  // Either key closes the inner menu alone; its button, which belongs to the account menu, gets
  // the focus back.
  for (const key of ['Escape', 'ArrowLeft']) {
    await learnMore.press('ArrowRight')
    await expect(page.getByRole('menuitem', { name: 'Поддержка' })).toBeFocused()
    await pressKeys(page, key)
    await expect(page.getByRole('menu')).toBeHidden()
    await expect(learnMore).toBeFocused()
  }
  // The first Enter opens the inner menu with the support item focused, and the second chooses it.
  await pressKeys(page, 'Enter', 'Enter')
  await expect
    .poll(async () => (await app.host.seen()).openedUrls)
    .toEqual(['mailto:support@example.com'])

  await row.click()
  await button(page, 'Выйти').click()
  await expect(page.locator('[data-gate=signIn]')).toBeVisible()
})
