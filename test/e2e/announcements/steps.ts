import type { Page } from '@playwright/test'
import type { RunningKelo } from '../support/kelo.ts'

export const PUBLIC_FEED = 'GET /announcements/public'

export const stripOn = (page: Page) => page.locator('.announcement-strip')
export const cardOn = (page: Page) => page.locator('.announcement-card')

/** A campaign's texts, in Russian only. */
export const titled = (title: string, body = 'Подробности на сайте.') => ({
  locales: { ru: { title, body } },
})

/** A page under test always has the focus, so its coming and going has to be acted. */
export async function setFocus(page: Page, focused: boolean): Promise<void> {
  await page.evaluate((hasFocus) => {
    document.hasFocus = () => hasFocus
    window.dispatchEvent(new Event(hasFocus ? 'focus' : 'blur'))
  }, focused)
}

/**
 * Outlasts a refresh from a fresh feed and the reservation after it: requests are answered in
 * order, and these are more than theirs. What has not shown by then is not on its way.
 */
export async function outlastRefresh({ bridge }: RunningKelo): Promise<void> {
  for (let trip = 0; trip < 5; trip += 1) await bridge.kelo.getSettings()
}

export async function stayAway(page: Page, app: RunningKelo, ms: number): Promise<void> {
  await setFocus(page, false)
  await outlastRefresh(app)
  await app.host.passTime(ms)
  await setFocus(page, true)
  await outlastRefresh(app)
}

export function goTo(page: Page, name: string | RegExp): Promise<void> {
  return page.locator('.sidebar').getByRole('button', { name }).first().click()
}
