/*
 * Checks which language the interface starts in, before and after a choice, and that the backend
 * is told the same one. The first language rendered is recorded inside the page, so a start that
 * shows one language and then switches to another fails even if it ends up right.
 */
import { settingsDialog } from '../settings/dialog.ts'
import { expect, test } from '../support/test.ts'

test('starts in the language of the system, and from a choice on in the chosen one', async ({
  kelo,
  page,
  backend,
}) => {
  await page.addInitScript(() => {
    // Notes the language when the root gets its first element, then stops watching. Each reload
    // makes a new document and runs this again.
    new MutationObserver((_, observer) => {
      if (!document.querySelector('#root > *')) return
      document.documentElement.dataset.firstLang = document.documentElement.lang
      observer.disconnect()
    }).observe(document, { childList: true, subtree: true })
  })
  const fetched: string[] = []
  page.on('request', (request) => fetched.push(request.url()))
  // German leads to English; the Russian in second place is not taken up.
  const app = await kelo.launch({ preferredLanguages: ['de-DE', 'ru-RU'] })
  const settings = settingsDialog(page)
  const { email, password } = backend.addAccount()

  async function expectStartIn(language: string, heading: string) {
    await expect(page.getByRole('heading', { name: heading, exact: true })).toBeVisible()
    await expect(page.locator('html')).toHaveAttribute('data-first-lang', language)
  }

  async function languageSentToBackend() {
    await app.bridge.kelo.login({ email, password })
    // The last login is the one just made, since each call signs in again.
    return backend.requests('POST /auth/login').at(-1)?.headers['accept-language']
  }

  await expectStartIn('en', 'Entries')
  expect(await languageSentToBackend()).toBe('en')

  await settings.open()
  await settings.choose('Interface language', 'Русский')
  await expect(settings.dialog).toHaveAccessibleName('Настройки')
  expect(await languageSentToBackend()).toBe('ru')
  await page.reload()
  await expectStartIn('ru', 'Записи')

  // Added to the first script, not in its place. With storage that throws, the earlier choice
  // cannot be read, yet a new one must still take effect.
  await page.addInitScript(() => {
    Object.defineProperty(window, 'localStorage', {
      get() {
        throw new DOMException('denied', 'SecurityError')
      },
    })
  })
  await page.reload()
  await expectStartIn('en', 'Entries')
  await settings.open()
  await settings.choose('Interface language', 'Русский')
  await expect(settings.dialog).toHaveAccessibleName('Настройки')
  // No language file was requested on any of the loads.
  expect(fetched.filter((url) => /\.json\b|locales/.test(url))).toEqual([])
})
