import type { Page } from '@playwright/test'

export const accountButton = (page: Page) => page.locator('[data-coach=account]')

/** The settings dialog and its controls, by their names in the current language. */
export function settingsDialog(page: Page) {
  const dialog = page.locator('.settings')
  const named = (role: Parameters<Page['getByRole']>[0]) => (name: string) =>
    dialog.getByRole(role, { name, exact: true })
  const show = (section: string) =>
    dialog.getByRole('navigation').getByRole('button', { name: section }).click()

  return {
    dialog,
    show,
    button: named('button'),
    toggle: named('switch'),
    field: (name: string) => dialog.getByLabel(name, { exact: true }),
    alert: dialog.getByRole('alert'),
    row: (title: string) =>
      dialog.locator('.set-row').filter({ has: page.locator('b', { hasText: title }) }),

    async open(section?: string) {
      await accountButton(page).click()
      await page.locator('[data-coach=templates-settings]').click()
      if (section) await show(section)
    },
    close: () => dialog.locator('.set-close').click(),

    async choose(list: string, option: string) {
      await named('combobox')(list).click()
      await page.getByRole('option', { name: option }).click()
    },
  }
}

export const focusWindow = (page: Page) =>
  page.evaluate(() => window.dispatchEvent(new Event('focus')))
