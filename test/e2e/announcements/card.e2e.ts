/*
 * Checks when an announcement card may open, how it is worked, and when the page is told to ask
 * again. The tests publish campaigns to the test backend, launch Kelo and read the rendered card,
 * or count the pushes that the page receives. Time comes from two places: passTime moves the
 * application's clock, while the backend's clock is set by hand, so a test that needs both has to
 * move both. Absences are acted through the focus helpers, which also wait until a refresh would
 * have had its effect.
 */
import { MINUTE_MS } from '../../../src/shared/time.ts'
import { ONE_PIXEL_PNG } from '../../support/backend/service/announcements.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { mainScreen } from '../support/controls.ts'
import { expect, test } from '../support/test.ts'
import {
  cardOn,
  outlastRefresh,
  PUBLIC_FEED,
  setFocus,
  stayAway,
  stripOn,
  titled,
} from './steps.ts'

const ASSETS = 'GET /announcements/assets/:id'

test('a card opens after the intro, and is worked by keyboard past its broken pictures', async ({
  page,
  kelo,
  backend,
}) => {
  // Buffer.from copies the bytes, so reversing them below leaves ONE_PIXEL_PNG, which the other
  // two images use, as it was.
  const forged = { ...ONE_PIXEL_PNG, data: Buffer.from(ONE_PIXEL_PNG.data) }
  const { assets } = backend.announcements.publish({
    images: [ONE_PIXEL_PNG, ONE_PIXEL_PNG, forged],
  })
  backend.announcements.removeImage(assets[1]?.id ?? '')
  // Reversed in place only after publishing, so the campaign was made from the intact picture.
  forged.data.reverse()
  // Counts in the order of publishing: the good picture, the removed one, the forged one.
  const downloads = () =>
    assets.map(({ id }) => backend.requests(ASSETS).filter(({ url }) => url.includes(id)).length)

  // An init script runs before the page's own scripts, so the listener is there before the intro
  // can end. It listens in the capture phase, ahead of handlers on the animated element.
  await page.addInitScript(() => {
    document.addEventListener(
      'animationend',
      ({ animationName }) => {
        if (animationName !== 'launch-fade') return
        const { dataset } = document.documentElement
        dataset.cardDuringIntro = String(document.querySelector('.announcement-card') !== null)
      },
      true,
    )
  })
  const app = await kelo.launch({ intro: true })
  const card = page.getByRole('dialog', { name: 'Что нового' })
  const firstPicture = card.getByRole('img', { name: 'Изображение 1 из 3' })
  await expect(firstPicture).toBeVisible()
  // Had the intro never ended, the attribute would be absent and this would fail too.
  await expect(page.locator('html')).toHaveAttribute('data-card-during-intro', 'false')
  await expect(card.getByRole('button', { name: 'Закрыть' })).toBeFocused()
  await expect.poll(downloads).toEqual([1, 1, 1])

  for (const position of [2, 3]) {
    await page.keyboard.press('ArrowRight')
    await expect(card.getByRole('button', { pressed: true })).toHaveAccessibleName(
      `Изображение ${position} из 3`,
    )
    // A broken picture leaves no img element behind, while the text of the card stays.
    await expect(card.locator('img')).toHaveCount(0)
    await expect(card).toContainText('Поиск по встречам стал быстрее.')
  }
  await page.keyboard.press('Shift+Tab')
  await expect(card.getByRole('button', { name: 'Понятно' })).toBeFocused()
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Enter')
  await expect(firstPicture).toBeVisible()
  await expectAccessible(card)

  await stayAway(page, app, 30 * MINUTE_MS)
  await expect(firstPicture).toBeVisible()
  // The half hour away makes the two failed pictures be asked for again; the good one is not
  // downloaded twice.
  await expect.poll(downloads).toEqual([1, 2, 2])

  await page.keyboard.press('Escape')
  await expect(card).toHaveCount(0)
  await app.quit()
  const next = await kelo.launch()
  // The closed card was the only campaign, so an empty list after a restart shows that its
  // dismissal was kept.
  expect((await next.bridge.keloAnnouncements.initialize()).campaigns).toEqual([])
})

test('the next card waits for half an hour in the background, and for a native dialog', async ({
  page,
  kelo,
  backend,
}) => {
  // The backend stays at 12:00 until it is set again, whatever passTime does to the application.
  backend.announcements.now = () => Date.parse('2001-01-01T12:00:00Z')
  const { publish } = backend.announcements
  publish({ ...titled('Первая'), endsAt: '2001-01-01T12:05:00Z' })
  publish({ ...titled('Вторая'), action: { kind: 'search', label: 'К поиску' } })
  publish({ ...titled('Позже'), format: 'strip', startsAt: '2001-01-01T12:05:00Z' })
  const app = await kelo.launch()
  await expect(cardOn(page)).toContainText('Первая')
  await expect(stripOn(page)).toHaveCount(0)

  await stayAway(page, app, 20 * MINUTE_MS)
  await expect(stripOn(page)).toContainText('Позже')
  await expect(cardOn(page)).toHaveCount(0)
  // Two absences of 20 minutes make 40, yet no card comes: each is measured by itself against the
  // half hour.
  await stayAway(page, app, 20 * MINUTE_MS)
  await expect(cardOn(page)).toHaveCount(0)
  // With one request in all, the strip that starts at 12:05 and the card that ends then were timed
  // by the application from the first feed.
  expect(backend.requests(PUBLIC_FEED)).toHaveLength(1)

  await app.host.willAnswer('pickFolder', 'hold')
  const picked = app.bridge.kelo.chooseStorageDir()
  // The dialog must be open before the absence begins, or the card could slip in ahead of it.
  await expect.poll(async () => (await app.host.seen()).dialogs).toHaveLength(1)
  await outlastRefresh(app)
  await setFocus(page, false)
  await outlastRefresh(app)
  await app.host.passTime(30 * MINUTE_MS)
  // 12:00 plus the absences of 20, 20 and 30 minutes.
  backend.announcements.now = () => Date.parse('2001-01-01T13:10:00Z')
  publish({ ...titled('Свежая'), format: 'strip', priority: 90 })
  await setFocus(page, true)
  // The new strip proves that a fresh feed was taken in, so the card is held back by the dialog
  // and not by an old feed.
  await expect(stripOn(page)).toContainText('Свежая')
  await outlastRefresh(app)
  await expect(cardOn(page)).toHaveCount(0)

  await app.host.answerHeld('pickFolder', null)
  await picked
  // The half hour still counts once the dialog is gone; no further absence is needed.
  await expect(cardOn(page)).toContainText('Вторая')
  await cardOn(page).getByRole('button', { name: 'К поиску' }).click()
  await expect(mainScreen(page, 'search')).toBeVisible()
  await expect(cardOn(page)).toHaveCount(0)
})

test('the page is told to start over at a native dialog, a change of account and a recording', async ({
  page,
  kelo,
  backend,
}) => {
  const { bridge, host } = await kelo.launch()
  await expect(page.locator('.library-header')).toBeVisible()
  const counter = await page.evaluateHandle(() => {
    const seen = { pushes: 0 }
    window.keloAnnouncements?.onInvalidated(() => (seen.pushes += 1))
    return seen
  })
  /** The pushes since the last call. A request's answer comes after all that were sent before it. */
  async function pushes(): Promise<number> {
    await bridge.kelo.getSettings()
    // Read and reset in one evaluation, so no push can fall between the two.
    return counter.evaluate((seen) => {
      const { pushes } = seen
      seen.pushes = 0
      return pushes
    })
  }

  await host.willAnswer('pickFolder', null)
  await bridge.kelo.chooseStorageDir()
  expect(await pushes(), 'a dialog opens and closes').toBe(2)

  const { email, password } = backend.addAccount()
  await bridge.kelo.login({ email, password })
  expect(await pushes(), 'a sign-in').toBe(1)
  await bridge.kelo.logout()
  expect(await pushes(), 'a sign-out').toBe(1)

  // A push is expected on a change into recording or paused. A repeated phase, and the way through
  // processing to idle, give none.
  const reports = [
    ['recording', 1],
    ['recording', 0],
    ['paused', 1],
    ['recording', 1],
    ['processing', 0],
    ['idle', 0],
  ] as const
  // The index serves as the elapsed time, so the second report differs from the first only by
  // going from 0 to 1 s.
  for (const [elapsedSec, [phase, expected]] of reports.entries()) {
    await bridge.keloCapture.reportRecordingStatus({ phase, elapsedSec })
    expect(await pushes(), `${phase} at ${elapsedSec} s`).toBe(expected)
  }
})
