/*
 * Checks what the host process guards around the page: its content policy, navigation and
 * permissions, the closing of its window, and the crash log. The answers are read from the host
 * itself, and from the log file once the app has quit.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from '../support/test.ts'

const POLICY =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self'; img-src 'self' data:; media-src 'self' kelo-audio:; connect-src 'self'"

test('the page loads under its policy, and is kept to its own origin', async ({ kelo, page }) => {
  const { host } = await kelo.launch({ platform: 'win32', preferredLanguages: ['en-GB'] })

  expect((await page.reload())?.headers()['content-security-policy']).toBe(POLICY)
  // The slash is encoded because a browser resolves a plain /../ before it sends the request. In
  // this form the climb out of the folder reaches the app's own handler.
  expect(await page.evaluate(async () => (await fetch('/..%2Fmain/index.js')).status)).toBe(403)
  await expect(page.locator('html')).toHaveAttribute('lang', 'en')
  expect(await host.program()).toEqual({
    name: 'Kelo',
    hardwareAcceleration: true,
    linkSchemes: ['kelo'],
  })

  expect(await host.mayNavigateTo('app://kelo/other')).toBe(true)
  // The list holds another host on the app's own scheme, the audio scheme that the policy admits
  // for media, and a lone percent sign that does not parse as a URL.
  for (const url of [
    'https://example.com',
    'app://other/',
    'file:///etc/passwd',
    'data:,',
    'kelo-audio://meeting/m1',
    '%',
  ]) {
    expect(await host.mayNavigateTo(url), url).toBe(false)
  }

  expect(await host.askPermission('media', 'our page')).toBe(true)
  expect(await host.askPermission('media', 'another page')).toBe(false)
  expect(await host.askPermission('geolocation', 'our page')).toBe(false)
  const screen = { id: 'screen:1', name: 'Screen' }
  expect(await host.askDisplayMedia([screen])).toEqual(screen)
  expect(await host.askDisplayMedia([])).toBeUndefined()
})

test('closing hides the window, and Windows is told so once', async ({ kelo }) => {
  const { host } = await kelo.launch({ platform: 'win32', notificationsSupported: false })

  // This close cannot notify, and must not use up the one notice. Three closes in all therefore
  // give one notification.
  await host.closeWindow()
  expect(await host.window()).toMatchObject({ visible: false, closed: false })
  await host.change({ notificationsSupported: true })
  await host.closeWindow()
  await host.closeWindow()

  expect((await host.seen()).notifications).toEqual([
    { title: 'Кело', body: 'Кело теперь работает в фоне, найдёте его в трее' },
  ])
})

test('the crash log holds the start, an uncaught error and the quit', async ({ kelo, faults }) => {
  faults.tolerate(/out of the blue/)
  const { host, quit } = await kelo.launch()

  await host.throwUncaught('out of the blue')
  await host.crashPage()
  await expect.poll(kelo.log).toContain('out of the blue')
  await quit()

  const log = fs.readFileSync(path.join(kelo.userData, 'logs/kelo-crash.log'), 'utf8')
  // Takes the first word after each bracketed prefix, so an entry quit: exitCode=0 gives quit:.
  // Lines without the prefix, such as a stack trace, are passed over.
  const events = log.match(/(?<=^\[[^\]]+\] )\S+/gm)
  // The first three are sorted because the order between the crash and the error is not fixed. The
  // quit events after them must come in order.
  expect(events?.slice(0, 3).sort()).toEqual(['---', 'render-process-gone:', 'uncaughtException:'])
  expect(events?.slice(3)).toEqual(['before-quit', 'will-quit', 'quit:'])
})
