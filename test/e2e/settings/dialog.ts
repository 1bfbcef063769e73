/*
 * Gives the settings tests one object for the dialog. Its locators search the page anew on each
 * use, so it can be made before the dialog opens and still works after a reload or a change of
 * language.
 */
import type { Page } from '@playwright/test'
import { field, named } from '../support/controls.ts'

export const accountButton = (page: Page) => page.locator('[data-coach=account]')

/** The settings dialog and its controls, by their names in the current language. */
export function settingsDialog(page: Page) {
  const dialog = page.locator('.settings')
  const show = (section: string) =>
    dialog.getByRole('navigation').getByRole('button', { name: section }).click()

  return {
    dialog,
    show,
    button: named('button', dialog),
    toggle: named('switch', dialog),
    field: (name: string) => field(dialog, name),
    alert: dialog.getByRole('alert'),
    // Matches any row whose bold title contains the text, regardless of case.
    row: (title: string) =>
      dialog.locator('.set-row').filter({ has: page.locator('b', { hasText: title }) }),

    async open(section?: string) {
      await accountButton(page).click()
      await page.locator('[data-coach=templates-settings]').click()
      if (section) await show(section)
    },
    close: () => dialog.locator('.set-close').click(),

    async choose(list: string, option: string) {
      await named('combobox', dialog)(list).click()
      await page.getByRole('option', { name: option }).click()
    },
  }
}

/**
 * Only sends the event; the real focus stays where it is.
 */
export const focusWindow = (page: Page) =>
  page.evaluate(() => window.dispatchEvent(new Event('focus')))
