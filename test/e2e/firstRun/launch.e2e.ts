import type { Page } from '@playwright/test'
import { button } from '../support/controls.ts'
import { signIn, submitSignInForm } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { chooseInAccountMenu, mainLayout } from './steps.ts'

/** Every value that `read` gives at a frame of the next page, each once. */
async function watchFrames(page: Page, read: () => unknown): Promise<() => Promise<unknown[]>> {
  await page.addInitScript(`
    window.framesSeen = new Set()
    requestAnimationFrame(function look() {
      if (document.body) framesSeen.add((${read})())
      requestAnimationFrame(look)
    })`)
  return () => page.evaluate('[...framesSeen]')
}

/** What has stood before the main layout of the next page, however briefly and on any clock. */
async function watchGates(page: Page): Promise<() => Promise<string[]>> {
  await page.addInitScript(`
    window.gatesSeen = new Set()
    new MutationObserver(() => {
      for (const gate of document.querySelectorAll('[data-gate], .session-check.shown'))
        gatesSeen.add(gate.dataset.gate ?? gate.textContent)
    }).observe(document, { subtree: true, childList: true, attributes: true })`)
  return () => page.evaluate('[...gatesSeen]')
}

test('with a silent backend a stored session opens offline, and signs in on a later try', async ({
  kelo,
  page,
  backend,
}) => {
  const account = backend.addAccount()
  const first = await kelo.launch()
  await signIn(page, first, account)
  await expect(mainLayout(page)).toBeVisible()
  await first.quit()

  const gatesSeen = await watchGates(page)
  const renewal = backend.once('POST /auth/refresh').hold()
  backend.always('GET /announcements/account').hang()
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await kelo.launch()
  await expect(mainLayout(page)).toBeVisible()
  await expect(page.getByText('Входим…')).toBeHidden()

  // Templates are asked for as soon as the page has an account.
  const asked = backend.requests('GET /templates').length
  backend.clearFaults()
  renewal.release()
  await page.clock.runFor(4000)
  await backend.waitForRequest('GET /templates', asked + 1)
  expect(await gatesSeen()).toEqual(['Входим…'])
})

test('an unreadable session can be tried again, or left for the guest mode', async ({
  kelo,
  page,
  backend,
}) => {
  const account = backend.addAccount({ name: 'Анна' })
  const first = await kelo.launch()
  await signIn(page, first, account)
  await expect(mainLayout(page)).toBeVisible()
  await first.quit()

  async function launchUnreadable() {
    const app = await kelo.launch({ secretStore: 'unreadable' })
    await expect(page.getByRole('heading')).toHaveText('Не получилось войти')
    return app
  }

  // Held, so that no automatic attempt does the button's work.
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  const second = await launchUnreadable()
  await button(page, 'Повторить').click()
  await expect(button(page, 'Повторить')).toBeEnabled()
  await expect(button(page, 'Повторить')).toBeFocused()
  await second.host.setSecretStore('working')
  await button(page, 'Повторить').click()
  await expect(mainLayout(page)).toBeVisible()
  await second.quit()

  await launchUnreadable()
  await button(page, 'Продолжить без аккаунта').click()
  await expect(mainLayout(page)).toBeVisible()
  await expect.poll(kelo.settings).toMatchObject({ authSkipped: true })

  // The session is still there and still unreadable, which must not keep a guest from signing in.
  await page.clock.resume()
  await page.reload()
  await chooseInAccountMenu(page, 'Войти в аккаунт')
  await submitSignInForm(page, account)
  await expect(page.locator('.account-row')).toHaveText('Анна')
})

test('a launch in the light theme paints no dark frame', async ({ kelo, page }) => {
  const themes = await watchFrames(page, () => document.documentElement.dataset.theme)
  // Only the boot script can have set the theme while the application's own is held back.
  await page.route('**/assets/*.js', async (route) => {
    await expect.poll(themes).not.toEqual([])
    await route.continue()
  })
  await kelo.launch({ theme: 'light' })
  await expect(mainLayout(page)).toBeVisible()
  expect(await themes()).toEqual(['light'])
})
