import type { AnnouncementPublication } from '@kelo/validation'
import { act, fireEvent, screen } from '@testing-library/react'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { anAccount, aPublication } from '../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../test/support/page/lateAnswers.ts'
import { renderWithApp, settle } from '../../../../test/support/page/startApp.tsx'
import { HOUR_MS } from '../../../shared/time.ts'
import { registerModal } from '../components/overlay/modalStack.ts'
import { i18n } from '../i18n/i18n.ts'
import type { StoredState } from '../state/appState.ts'
import { idleRecording } from '../state/recordingState.ts'
import { AnnouncementStripSlot, Announcements } from './Announcements.tsx'

const STRIP = aPublication({ format: 'strip' })
const CARD = aPublication()

const strip = () => document.querySelector<HTMLElement>('.announcement-strip')
const card = () => screen.queryByRole('dialog')
const closeButton = () => screen.getByRole('button', { name: 'Закрыть' })

async function happen(event: () => unknown): Promise<void> {
  act(() => void event())
  await settle()
}
const invalidate = () => push('kelo:announcements:invalidated')
const focus = () => fireEvent.focus(window)
const blur = () => fireEvent.blur(window)

/** A main process that lists `campaigns`, and has no card to give unless the test says so. */
function scriptMain(campaigns: AnnouncementPublication[]) {
  const bridge = pageObjects.keloAnnouncements
  const feed = { campaigns, nativeBlocked: false, expiresInMs: HOUR_MS }
  let generations = 0
  return {
    feed,
    initialize: vi
      .spyOn(bridge, 'initialize')
      .mockImplementation(async () => ({ ...feed, generation: `g${++generations}` })),
    refresh: vi
      .spyOn(bridge, 'refresh')
      .mockImplementation(async (generation) => ({ ...feed, generation })),
    reserve: vi.spyOn(bridge, 'reserve').mockResolvedValue(null),
    shown: vi.spyOn(bridge, 'shown'),
    notShown: vi.spyOn(bridge, 'notShown'),
    dismiss: vi.spyOn(bridge, 'dismiss'),
    foreground: vi.spyOn(bridge, 'foreground'),
  }
}

const show = (state?: Partial<StoredState>) =>
  renderWithApp(
    <Announcements>
      <AnnouncementStripSlot />
    </Announcements>,
    { state },
  )

type App = Awaited<ReturnType<typeof show>>
type Main = ReturnType<typeof scriptMain>
type Disturbance = [name: string, disturb: (app: App, main: Main) => unknown]

/** jsdom plays no animations: this has the strip's fade run until the returned function is called. */
function holdFade() {
  const { promise: finished, resolve } = Promise.withResolvers<void>()
  const getAnimations = () => [{ animationName: 'kelo-announcement-strip-out', finished }]
  Object.assign(strip() ?? {}, { getAnimations })
  return resolve
}

beforeEach(() => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

test.each<[string, Partial<StoredState>]>([
  ['the load of the library', { localLoaded: false }],
  ['the sign-in', { guestMode: false }],
  ['the e-mail code', { auth: anAccount(), verifyEmailOpen: 'screen' }],
  ['the onboarding', { onboardingDone: false }],
  ['the start of a recording', { recordingPreparing: true }],
  ['a paused recording', { recording: { ...idleRecording(''), phase: 'paused' } }],
])('nothing shows during %s', async (_, state) => {
  const main = scriptMain([STRIP, CARD])
  main.reserve.mockResolvedValue(CARD)
  await show(state)

  expect(main.initialize).toHaveBeenCalledOnce()
  expect(main.reserve).not.toHaveBeenCalled()
  expect(strip()).toBeNull()
})

test('nothing is asked for before the session check, but a focus during it counts', async () => {
  const main = scriptMain([STRIP])
  vi.mocked(document.hasFocus).mockReturnValue(false)
  const { store } = await show({ authChecked: false })
  vi.mocked(document.hasFocus).mockReturnValue(true)
  await happen(focus)
  expect(main.initialize).not.toHaveBeenCalled()

  await happen(() => store.set({ authChecked: true }))
  holdFade()
  await happen(() => fireEvent.click(closeButton()))
  expect(strip()?.getAttribute('aria-hidden')).toBe('true')
})

test('a return to the window as a native dialog closes still ends the absence, once', async () => {
  const main = scriptMain([STRIP])
  const { actions } = await show()
  await happen(blur)

  await happen(() => {
    invalidate()
    focus()
  })
  await happen(() => actions.go('search'))
  expect(main.foreground.mock.calls).toEqual([['g2']])
})

test('a dialog of the user takes both down, and the strip returns after it', async () => {
  const main = scriptMain([STRIP, CARD])
  main.reserve.mockResolvedValueOnce(CARD)
  await show()
  expect(card()).not.toBeNull()

  let closeDialog = () => {}
  await happen(() => (closeDialog = registerModal(document.body)))
  expect([strip(), card()]).toEqual([null, null])
  await happen(closeDialog)

  expect(strip()).not.toBeNull()
  expect(card()).toBeNull()
  expect(main.shown.mock.calls).toEqual([['g1']])
  expect(main.notShown).not.toHaveBeenCalled()
  expect(main.dismiss).not.toHaveBeenCalled()
})

test('a failed refresh shows nothing and is not retried, and the next one starts over', async () => {
  const main = scriptMain([STRIP])
  await show()
  main.refresh.mockRejectedValueOnce(new Error('offline'))

  await happen(focus)
  await happen(() => vi.advanceTimersByTime(HOUR_MS))
  expect(strip()).toBeNull()
  expect(main.initialize).toHaveBeenCalledOnce()

  await happen(() => fireEvent.online(window))
  expect(strip()).not.toBeNull()
  expect(main.initialize).toHaveBeenCalledTimes(2)
})

test('pushes during a refresh drop its answer, and fold into one more', async () => {
  const main = scriptMain([STRIP])
  const snapshots = lateAnswers(main.initialize)
  await show()
  await happen(() => [invalidate(), invalidate(), invalidate()])

  await snapshots.answer(0, { ...main.feed, generation: 'stale' })
  expect(strip()).toBeNull()
  await snapshots.answer(1, { ...main.feed, generation: 'fresh' })
  expect(strip()).not.toBeNull()
  expect(main.initialize).toHaveBeenCalledTimes(2)
  expect(main.refresh).not.toHaveBeenCalled()
})

test('without a main process only the children are drawn', async () => {
  vi.stubGlobal('keloAnnouncements', undefined)
  const { view } = await renderWithApp(
    <Announcements>
      the shell
      <AnnouncementStripSlot />
    </Announcements>,
  )
  expect(view.container.innerHTML).toBe('the shell')
})

describe('the card', () => {
  function openPopover() {
    const popover = document.body.appendChild(document.createElement('div'))
    popover.setAttribute('role', 'dialog')
    onTestFinished(() => popover.remove())
  }
  const loseFocus = () => vi.mocked(document.hasFocus).mockReturnValue(false)

  test.each<[string, (main: Main) => unknown]>([
    ['under a native dialog', ({ feed }) => (feed.nativeBlocked = true)],
    ['over a popover', openPopover],
    ['in the background', loseFocus],
  ])('is not asked for %s', async (_, arrange) => {
    const main = scriptMain([STRIP, CARD])
    arrange(main)
    await show()
    expect(strip()).not.toBeNull()
    expect(main.reserve).not.toHaveBeenCalled()
  })

  test.each<Disturbance>([
    ['an invalidation', invalidate],
    ['the end of the snapshot', () => vi.advanceTimersByTime(HOUR_MS)],
    ['a recording', ({ store }) => store.set({ recordingPreparing: true })],
    ['a loss of focus', loseFocus],
    ['a popover', openPopover],
    ['the end of the page', ({ view }) => view.unmount()],
  ])('is handed back when %s overtakes it', async (_, disturb) => {
    const main = scriptMain([CARD])
    const reservations = lateAnswers(main.reserve)
    const app = await show()

    await happen(() => disturb(app, main))
    await reservations.answer(0, CARD)

    expect(main.notShown.mock.calls).toEqual([['g1']])
    expect(main.shown).not.toHaveBeenCalled()
  })

  test('gives way when another meeting is opened from outside', async () => {
    const main = scriptMain([CARD])
    main.reserve.mockResolvedValueOnce(CARD)
    await show({ route: 'meeting' })
    expect(card()).not.toBeNull()
    await happen(() => push('kelo:openMeeting', 'other'))
    expect(card()).toBeNull()
  })

  test.each([
    [undefined, ['Новинка', 'Заголовок', 'Текст']],
    [{ title: 'Title', body: 'Body' }, ['Title', 'Body']],
  ])('takes one language whole, and is dismissed by its only button', async (en, texts) => {
    const ru = { eyebrow: 'Новинка', title: 'Заголовок', body: 'Текст' }
    const publication = aPublication({ locales: { ru, en } })
    const main = scriptMain([publication])
    main.reserve.mockResolvedValueOnce(publication)
    await i18n.changeLanguage('en')
    onTestFinished(() => happen(() => i18n.changeLanguage('ru')))
    await show()
    expect(card()?.textContent).toBe([...texts, 'Got it'].join(''))

    await happen(() => screen.getByRole('button', { name: 'Got it' }).click())

    const { campaignId } = publication
    expect(main.dismiss.mock.calls).toEqual([[{ generation: 'g1', campaignId }]])
    expect(card()).toBeNull()
  })
})

describe('a closed strip', () => {
  test('stays until the answer, can be closed again after a failure, and fades out', async () => {
    const next = aPublication({ format: 'strip', locales: { ru: { title: 'Ещё', body: '…' } } })
    const main = scriptMain([STRIP, next])
    const dismissals = lateAnswers(main.dismiss)
    await show()
    const element = strip()
    const endFade = holdFade()

    await happen(() => [closeButton().click(), closeButton().click()])
    expect(main.dismiss).toHaveBeenCalledOnce()
    await dismissals.refuse(0, 'database is locked')
    await happen(() => closeButton().click())
    await dismissals.answer(1, undefined)
    expect(strip()).toBe(element)
    expect(element?.ariaHidden).toBe('true')

    await happen(endFade)
    expect(screen.getByRole('complementary', { name: 'Ещё' })).not.toBe(element)
  })

  const interruptions: Disturbance[] = [
    ['another screen', ({ actions }) => actions.go('search')],
    ['a loss of focus', blur],
    ['the end of the snapshot', () => vi.advanceTimersByTime(HOUR_MS)],
  ]
  describe.each(['before the answer', 'during the fade'])('%s', (moment) => {
    test.each(interruptions)('goes at once after %s', async (_, disturb) => {
      const main = scriptMain([STRIP])
      const dismissals = lateAnswers(main.dismiss)
      const app = await show()
      holdFade()
      lateAnswers(main.refresh)
      await happen(() => closeButton().click())

      if (moment === 'before the answer') await happen(() => disturb(app, main))
      await dismissals.answer(0, undefined)
      if (moment === 'during the fade') await happen(() => disturb(app, main))

      expect(strip()).toBeNull()
    })
  })

  test.each<Disturbance>([
    ['account', ({ store }) => store.set({ auth: anAccount() })],
    ['generation', invalidate],
    [
      'revision',
      (_, { feed }) => {
        feed.campaigns = [{ ...STRIP, publishedRevision: 2 }]
        focus()
      },
    ],
  ])('does not take the strip of a new %s with it', async (_, disturb) => {
    const main = scriptMain([STRIP])
    const dismissals = lateAnswers(main.dismiss)
    const app = await show()
    await happen(() => closeButton().click())

    await happen(() => disturb(app, main))
    await dismissals.answer(0, undefined)

    expect(closeButton()).toHaveProperty('disabled', false)
  })
})
