/*
 * Follows announcement strips through the real interface: where they stand, what their buttons do,
 * how a dismissal is kept and sent, and what happens when the feed cannot be used. The tests
 * publish campaigns first and launch afterwards, then compare the visible strip with the requests
 * that the backend has recorded. Strips show one at a time, so closing one is how a test reaches
 * the next. Where nothing should appear or be sent, the test first lets enough requests or
 * recording time go by for it to have happened.
 */
import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import type { AnnouncementAction } from '@kelo/validation'
import { mainScreen } from '../support/controls.ts'
import { openMeeting, seedDocument } from '../support/meetings.ts'
import { recordUntil, startRecording } from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { cardOn, goTo, outlastRefresh, PUBLIC_FEED, setFocus, stripOn, titled } from './steps.ts'

const DISMISSALS = 'POST /announcements/account/dismissals'

test('a strip stands under the header of each screen, as plain text, and gives way to a recording', async ({
  page,
  kelo,
  backend,
}) => {
  const markup = '<img src=x onerror=alert(1)> **важно** '
  // The markup has 39 characters, and padEnd adds 241 of filler, cutting it wherever 280 is
  // reached. The replace keeps the text from ending in a space, should the lengths change.
  const body = markup.padEnd(280, 'длинный текст ').replace(/ $/, '.')
  const action = { kind: 'search', label: 'Попробовать поиск' } as const
  backend.announcements.publish({ format: 'strip', action, ...titled('<b>Новое</b>', body) })
  const app = await kelo.launch()
  const note = await seedDocument(kelo, app, { title: 'План', text: 'Согласовать договор.' })
  // The reload does not fetch the feed again: the count at the end of the test is still one.
  await page.reload()
  await page.setViewportSize({ width: 860, height: 560 })

  async function expectStripAfter(header: string) {
    // The + combinator matches only a strip that directly follows the header as its sibling.
    const strip = page.locator(`${header} + .announcement-strip`)
    // Title and body are compared with their tags and asterisks; had any been rendered as markup,
    // the text would no longer match.
    await expect(strip).toContainText(`<b>Новое</b>${body}`)
    await expect(strip).toBeInViewport({ ratio: 1 })
  }
  await expectStripAfter('.library-header')
  await goTo(page, /Поиск/)
  await expectStripAfter('.search-bar')
  await goTo(page, /Календарь/)
  await expectStripAfter('.calendar-header')
  await openMeeting(page, app, note)
  await expectStripAfter('.meeting-tabs')

  await startRecording(page)
  await expect(stripOn(page)).toHaveCount(0)
  await goTo(page, /Все записи/)
  await expect(page.locator('.library-header')).toBeVisible()
  // Gives a strip the time to come back on the new screen before its absence is checked.
  await outlastRefresh(app)
  await expect(stripOn(page)).toHaveCount(0)
  expect(backend.requests(PUBLIC_FEED)).toHaveLength(1)
})

test('each kind of action does its job and leaves the strip, which stays closed once closed', async ({
  page,
  kelo,
  backend,
}) => {
  const url = `${PROD_WEB_BASE_URL}/help`
  const actions: AnnouncementAction[] = [
    { kind: 'search', label: 'К поиску' },
    { kind: 'library', label: 'К встречам' },
    { kind: 'https', label: 'На сайт', url },
    { kind: 'settings-account', label: 'К аккаунту' },
  ]
  // Published without titles of their own, so the tests below tell the strips apart by the labels
  // of their buttons.
  for (const action of actions) backend.announcements.publish({ format: 'strip', action })
  backend.announcements.publish({ format: 'strip', ...titled('Последняя') })
  const app = await kelo.launch()
  const press = (name: string) => stripOn(page).getByRole('button', { name }).click()
  // Looks for the label before closing, which proves that the action itself did not dismiss the
  // strip.
  async function closeStripOf(label: string) {
    await expect(stripOn(page)).toContainText(label)
    await press('Закрыть')
  }

  await press('К поиску')
  await expect(mainScreen(page, 'search')).toBeVisible()
  await closeStripOf('К поиску')

  await press('К встречам')
  await expect(mainScreen(page, 'library')).toBeVisible()
  await closeStripOf('К встречам')

  await press('На сайт')
  await expect.poll(async () => (await app.host.seen()).openedUrls).toEqual([url])
  await closeStripOf('На сайт')

  await press('К аккаунту')
  await expect(page.getByRole('dialog').getByRole('heading', { name: 'Аккаунт' })).toBeVisible()
  // The strip gives way while the settings dialog is open and returns after Escape.
  await expect(stripOn(page)).toHaveCount(0)
  await page.keyboard.press('Escape')
  await closeStripOf('К аккаунту')
  await expect(stripOn(page)).toContainText('Последняя')

  await app.quit()
  await kelo.launch()
  await expect(stripOn(page)).toContainText('Последняя')
  // Nobody has signed in here, so the closed strips are remembered across the restart without a
  // word to the account service.
  expect(backend.requests(DISMISSALS)).toEqual([])
})

test('a dismissal made offline reaches the service once, and no other account', async ({
  page,
  kelo,
  backend,
}) => {
  const [anna, boris] = [backend.addAccount(), backend.addAccount({ email: 'boris@example.com' })]
  const forAccounts = { format: 'strip', audience: { kind: 'signed-in' } } as const
  const { campaignId } = backend.announcements.publish({ ...forAccounts, ...titled('Первая') })
  backend.announcements.publish({ format: 'strip', ...titled('Вторая') })
  const app = await kelo.launch()
  await expect(stripOn(page)).toContainText('Вторая')
  await signIn(page, app, anna)
  await expect(stripOn(page)).toContainText('Первая')
  // Lets the refresh after the sign-in finish, so that going offline cannot cut it short.
  await outlastRefresh(app)

  backend.goOffline()
  await stripOn(page).getByRole('button', { name: 'Закрыть' }).click()
  await expect(stripOn(page)).toContainText('Вторая')
  // A focus event with no blur before it. With the service out of reach, the strip that was
  // showing goes away.
  await setFocus(page, true)
  await expect(stripOn(page)).toHaveCount(0)
  // Quitting while still offline means that the dismissal has to survive on disk to be sent later.
  await app.quit()

  backend.goOnline()
  const next = await kelo.launch()
  await expect(stripOn(page)).toContainText('Вторая')
  // Not polled: the dismissal must have arrived by the time the strip is up.
  expect([...anna.dismissedCampaignIds]).toEqual([campaignId])

  await signIn(page, next, boris)
  // Boris still sees the campaign that Anna closed, and the count below shows that nothing was
  // sent in his name.
  await expect(stripOn(page)).toContainText('Первая')
  expect(backend.requests(DISMISSALS)).toHaveLength(1)
})

test('a feed that fails or is invalid shows nothing, and a recording does not keep asking for it', async ({
  page,
  kelo,
  backend,
}) => {
  const campaign = backend.announcements.publish({ format: 'strip' })
  const action = { kind: 'https', label: 'Открыть', url: 'https://elsewhere.example/' }
  // The answer is a published campaign with only its action exchanged for a link to another site.
  const mend = backend.always(PUBLIC_FEED).answer(200, {
    schemaVersion: 2,
    serverNow: new Date().toISOString(),
    audienceValidUntil: null,
    campaigns: [{ ...campaign, content: { ...campaign.content, action } }],
    dismissedCampaignIds: [],
  })
  // Waits from before the launch, or the line could be logged before anyone listens.
  const failure = page.waitForEvent('console', (line) => line.text().includes('refresh failed'))
  await kelo.launch()
  await failure
  await expect(page.locator('.library-header')).toBeVisible()
  await expect(stripOn(page).or(cardOn(page))).toHaveCount(0)

  mend()
  backend.always(PUBLIC_FEED).answer(503)
  await startRecording(page)
  await recordUntil(page, 2)
  // Starting a recording may itself ask for the feed, so the count is taken at 2 s and compared
  // with that at 5 s, not with a fixed number.
  const asked = backend.requests(PUBLIC_FEED).length
  await recordUntil(page, 5)
  expect(backend.requests(PUBLIC_FEED)).toHaveLength(asked)
})
