/*
 * Tests the account area through the whole sidebar: the row and its menu, the submenu's timing,
 * and the update pill. The starting state is patched in before the render, while updater statuses
 * are pushed in afterwards as messages. What is checked is the text on the page, the resulting
 * state and the calls to the outside.
 */
import type { UpdaterStatus } from '@kelo/shared-types'
import { act, fireEvent, screen } from '@testing-library/react'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { anAccount } from '../../../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../../../test/support/page/fakePage.ts'
import { renderWithApp } from '../../../../../../test/support/page/startApp.tsx'
import { speech } from '../../../lib/speech.ts'
import type { StoredState } from '../../../state/appState.ts'
import { idleRecording } from '../../../state/recordingState.ts'
import { Sidebar } from '../Sidebar.tsx'

type Patch = Partial<StoredState>

/**
 * A stored session with no account loaded, which the row shows as having no connection to the
 * server.
 */
const OFFLINE: Patch = { guestMode: false, sessionPersisted: true }

/**
 * `expect.unreachable` throws, so the result is never null and a miss fails with the selector in
 * its message.
 */
const find = (selector: string) => document.querySelector(selector) ?? expect.unreachable(selector)
const row = () => find('[data-coach=account]')

// Each case gives the row's text, the first and last menu items and the state. The row's title and
// subline run together without a space, as in 'Гость' and 'Войти в аккаунт'. An unconfirmed
// address puts its own item ahead of the settings.
test.each<[string, string, string, Patch]>([
  ['ГостьВойти в аккаунт', 'Настройки', 'Войти в аккаунт', {}],
  ['АккаунтНет связи с сервером', 'Настройки', 'Выйти', OFFLINE],
  ['Анна', 'Настройки', 'Выйти', { auth: anAccount({ name: 'Анна' }) }],
  ['anna', 'Подтвердить почту', 'Выйти', { auth: anAccount({ emailVerified: false }) }],
])('the row %s has a menu from %s to %s', async (text, first, last, state) => {
  await renderWithApp(<Sidebar />, { state })
  fireEvent.click(row())
  const items = [...find('.account-popover').children].map((item) => item.textContent)
  expect([row().textContent, items[0], items.at(-1)]).toEqual([text, first, last])
})

test('in the rail a tooltip says whose account it is', async () => {
  const state: Patch = { auth: anAccount({ name: 'Анна' }), sidebarMode: 'collapsed' }
  await renderWithApp(<Sidebar />, { state })
  expect(row().getAttribute('data-tip')).toBe('Анна · аккаунт')
})

// Both cases begin with the menu open, and one state has to show the dialog opened and the menu
// closed.
test.each<[string, Patch]>([
  ['Подтвердить почту', { verifyEmailOpen: 'modal' }],
  ['Настройки', { settingsOpen: true, settingsSection: 'account' }],
])('%s opens its dialog in place of the menu', async (name, opened) => {
  const { state } = await renderWithApp(<Sidebar />, {
    state: { auth: anAccount({ emailVerified: false }), accountOpen: true },
  })
  fireEvent.click(screen.getByRole('button', { name }))
  expect(state()).toMatchObject({ ...opened, accountOpen: false })
})

test('the submenu outlasts a short absence of the pointer, and a guided click', async () => {
  const { actions, state } = await renderWithApp(<Sidebar />, { state: { accountOpen: true } })
  vi.useFakeTimers()
  // Registered at once, so that the real clock returns even when an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  const trigger = find('[data-coach=support-more]')
  const isOpen = () => document.querySelector('[data-coach=support-contacts]') !== null

  // The pointer enters first, so each round begins with an open submenu and no pending close. The
  // second 149 shows that the delay starts afresh: added up, the two absences would make 298 ms
  // and pass the limit of 150.
  function isOpenAfterAbsence(ms: number) {
    fireEvent.mouseEnter(trigger)
    fireEvent.mouseLeave(trigger)
    act(() => vi.advanceTimersByTime(ms))
    return isOpen()
  }
  expect([149, 149, 150].map(isOpenAfterAbsence)).toEqual([true, true, false])

  // The hover has already opened the submenu when the click comes, so without a guide the click
  // closes it.
  function isOpenAfterClick() {
    fireEvent.mouseEnter(trigger)
    act(() => vi.advanceTimersByTime(0))
    fireEvent.click(trigger)
    return isOpen()
  }
  expect(isOpenAfterClick()).toBe(false)

  // Brings the guide to the submenu's trigger. The hover that follows opens the submenu, which
  // counts as the press and moves the guide on to 'support-contacts'.
  act(() => {
    actions.startNarrationChain('support')
    actions.pressCoach('support')
    vi.advanceTimersByTime(0)
  })
  // The same click and the same 150 ms that closed the submenu above now leave it open.
  expect([isOpenAfterClick(), isOpenAfterAbsence(150)]).toEqual([true, true])
  expect(state().coach).toBe('support-contacts')
})

describe('the update pill', () => {
  const recording: Patch = { recording: { ...idleRecording('P'), phase: 'recording' } }
  const importing: Patch = { importJob: { title: 'a.mp3', phase: 'asr', meetingId: null } }
  // A failed import keeps its job in the state, but must not hold the pill back as a running one
  // does.
  const failedImport: Patch = { importJob: { title: 'a.mp3', phase: 'error', meetingId: null } }

  async function announce(status: UpdaterStatus, state: Patch = {}) {
    const app = await renderWithApp(<Sidebar />, { state })
    act(() => push('kelo:updaterStatus', status))
    return app
  }

  // Undefined means that there is no pill. A download without a percentage reads 0%. A recording
  // hides the offer to download but not the offer to restart, a running import hides the restart,
  // and so does a collapsed sidebar.
  test.each<[UpdaterStatus, string | undefined, Patch]>([
    [{ state: 'checking' }, undefined, {}],
    [{ state: 'error', errorKind: 'other' }, undefined, {}],
    [{ state: 'downloading' }, 'Загрузка… 0%', {}],
    [{ state: 'available', version: '1.1.0' }, 'Доступно обновлениеv1.1.0', failedImport],
    [{ state: 'available' }, undefined, recording],
    [{ state: 'ready' }, 'Перезапустить для обновления', recording],
    [{ state: 'ready' }, undefined, importing],
    [{ state: 'ready' }, undefined, { sidebarMode: 'collapsed' }],
  ])('%j reads %s (%#)', async (status, text, state) => {
    await announce(status, state)
    expect(document.querySelector('.update-pill')?.textContent).toBe(text)
  })

  // The status decides what one click on the pill requests from the updater.
  test.each([
    ['available', 'downloadUpdate'],
    ['ready', 'installUpdate'],
    ['blocked', 'moveToApplications'],
  ] as const)('%s asks for %s', async (state, request) => {
    const asked = vi.spyOn(pageObjects.keloUpdater, request)
    await announce({ state })
    fireEvent.click(find('.update-pill'))
    expect(asked).toHaveBeenCalledOnce()
  })

  test('the start and the end of a download are said, and its steps are not', async () => {
    await announce({ state: 'available' })
    // Empties what was said about the available update, so that only the download's sentences are
    // left to compare.
    speech.set({ sentences: [] })
    // Three steps give one sentence, and it says 0% although the first step is 1. The second
    // sentence comes from the error.
    for (const progressPct of [1, 50, 100])
      act(() => push('kelo:updaterStatus', { state: 'downloading', progressPct }))
    act(() => push('kelo:updaterStatus', { state: 'error', errorKind: 'other' }))
    expect(speech.get().sentences.map(({ text }) => text)).toEqual([
      'Загрузка… 0%',
      'Не удалось обновить',
    ])
  })

  // Other errors show no pill, but this one does, and its click opens a page instead of asking the
  // updater.
  test('a bad signature leads to the download page', async () => {
    const { kelo } = await announce({ state: 'error', errorKind: 'signature' })
    fireEvent.click(find('.update-pill'))
    expect(kelo.openExternal).toHaveBeenCalledWith('/download?lang=ru')
  })
})
