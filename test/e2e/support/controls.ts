import type { Locator, Page } from '@playwright/test'

type Scope = Page | Locator

/** Finds controls of one role by their whole accessible name. */
export const named =
  (role: Parameters<Page['getByRole']>[0], within: Scope) => (name: string | RegExp) =>
    within.getByRole(role, { name, exact: true })

export const button = (within: Scope, name: string | RegExp) => named('button', within)(name)

export const field = (within: Scope, label: string) => within.getByLabel(label, { exact: true })

/** The main area while it shows this screen, or any screen. */
export const mainScreen = (page: Page, screen?: string) =>
  page.locator(screen ? `main[data-screen=${screen}]` : 'main[data-screen]')

export async function pressKeys(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}
