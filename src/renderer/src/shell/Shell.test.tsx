/*
 * Runs the shell in a fake page and checks the gates, panel widths, focus, file drops and the
 * activity pill. A test renders the app with a chosen state, acts through buttons, keys, the store
 * or events of the fake audio element, and then reads the DOM or the store. Where the window width
 * matters to a rendered shell, it is stubbed before rendering.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { Profiler } from 'react'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { aMeeting, anAccount } from '../../../../test/support/builders.ts'
import { pageAudio, push } from '../../../../test/support/page/fakePage.ts'
import { renderWithApp, settle } from '../../../../test/support/page/startApp.tsx'
import { playback } from '../playback/playback.ts'
import type { StoredState } from '../state/appState.ts'
import { idleRecording, type RecordingPhase } from '../state/recordingState.ts'
import { layoutOf } from '../state/window/layout.ts'
import { ImportProgressPill } from './cards/ImportProgressPill.tsx'
import * as fileDrop from './fileDrop.tsx'
import { Shell } from './Shell.tsx'

/**
 * Throws when no shell is drawn, so callers get an element and need no null check.
 */
const root = () => document.querySelector<HTMLElement>('.app') ?? expect.unreachable()
/**
 * Null is a valid result here: tests use it to assert that no pill is drawn.
 */
const pill = () => document.querySelector('.floating')
const inPhase = (phase: RecordingPhase) => ({ recording: { ...idleRecording('P'), phase } })

// The rows pin the precedence of the gates. A requested login or guest mode lifts restoreError, an
// email check without an account still ends at signIn, and a check opened as a modal is no gate,
// so onboarding shows.
test.each<[string, Partial<StoredState>]>([
  ['restoreError', { restoreUnavailable: true }],
  ['signIn', { restoreUnavailable: true, loginRequested: true }],
  ['signIn', {}],
  ['signIn', { onboardingDone: true, verifyEmailOpen: 'screen' }],
  ['verifyEmail', { auth: anAccount(), verifyEmailOpen: 'screen' }],
  ['onboarding', { auth: anAccount(), verifyEmailOpen: 'modal' }],
  ['onboarding', { sessionPersisted: true }],
  ['onboarding', { guestMode: true, restoreUnavailable: true }],
])('the gate %s holds for %j, and Ctrl+K does nothing there', async (gate, flags) => {
  const { state } = await renderWithApp(<Shell />, {
    api: { getMediaPermissions: async () => ({ microphone: 'granted' }) },
    state: { guestMode: false, onboardingDone: false, ...flags },
  })
  // The route is compared along with the gate, because a shortcut could move the route to search
  // behind a gate that still looks right.
  fireEvent.keyDown(window, { key: 'k', ctrlKey: true })
  expect([root().dataset.gate, state().route]).toEqual([gate, 'onboarding'])
})

// The rows on both sides of a limit show the 360 px that stay for the main column. 944 - 248 - 336
// leaves exactly 360, so the rail fits; at 943 it would leave 359, so the agent turns compact and
// the rail is 0. A chosen sidebar of 380 is cut to 360 at 720 px for the same reason, and at 719
// px the sidebar drops to 60.
test.each([
  // window, chosen sidebar, agent → sidebar, rail
  [719, 248, 336, 60, 0],
  [720, 248, 336, 248, 0],
  [720, 380, 336, 360, 0],
  [943, 248, 336, 248, 0],
  [944, 248, 336, 248, 336],
  [1079, 200, 520, 200, 0],
  [1080, 200, 520, 200, 520],
])('%i px with panels of %i and %i gives %i and %i', (width, chosen, agentWidth, sidebar, rail) => {
  const panels = { sidebarWidth: chosen, agentWidth, agentOpen: true }
  expect(layoutOf(width, { ...panels, sidebarMode: 'expanded' })).toMatchObject({
    sidebarWidth: sidebar,
    railWidth: rail,
    compactAgent: rail === 0,
  })
})

test.each([
  [620, false],
  [1280, true],
])('at %i px Ctrl+K and an import leave the agent open: %s', async (width, staysOpen) => {
  vi.stubGlobal('innerWidth', width)
  const { state, store } = await renderWithApp(<Shell />)
  fireEvent.click(screen.getByRole('button', { name: 'Открыть агента' }))
  // While the agent covers the screen, the content behind it must be inert, or the keyboard could
  // still reach controls that are hidden from view.
  expect(root().querySelector('.main-viewport')?.hasAttribute('inert')).toBe(!staysOpen)

  // An upper-case K with the meta key has to work as well as the Ctrl+K of the gate test.
  fireEvent.keyDown(document.body, { key: 'K', metaKey: true })
  expect(screen.getByRole('main').dataset.screen).toBe('search')
  expect(state().agentOpen).toBe(staysOpen)

  // In the narrow window the shortcut has just closed the agent, so it is opened again to give the
  // import button something to close.
  act(() => store.set({ agentOpen: true }))
  fireEvent.click(screen.getByRole('button', { name: 'Импортировать файл' }))
  expect(state().agentOpen).toBe(staysOpen)
})

// The dismiss button holds the focus and leaves the page with its card. Without a handover the
// focus would fall back to the body, and a keyboard user would lose their place.
test('a card that closes beside an agent which covers the screen gives it the focus', async () => {
  vi.stubGlobal('innerWidth', 620)
  const job = { title: 'Встреча', phase: 'error', meetingId: null } as const
  const views = (
    <>
      <Shell />
      <ImportProgressPill />
    </>
  )
  await renderWithApp(views, { state: { agentOpen: true, importJob: job } })
  const dismiss = screen.getByRole('button', { name: 'Скрыть' })
  dismiss.focus()
  fireEvent.click(dismiss)
  const agent = screen.getByRole('complementary', { name: 'Агент Кело' })
  await vi.waitFor(() => expect(document.activeElement).toBe(agent))
})

test('an agent that covers the screen gives the focus to the screen that it leads to', async () => {
  vi.stubGlobal('innerWidth', 620)
  const { actions } = await renderWithApp(<Shell />, { state: { agentOpen: true } })
  screen.getByRole('button', { name: 'Скрыть агента' }).focus()
  // The hide button that has the focus goes away with the agent, so the heading of the opened
  // project must take the focus over.
  act(() => actions.openProject('Альфа'))
  await vi.waitFor(() => expect(document.activeElement?.outerHTML).toMatch(/^<h1.*Альфа/))
})

test('the drop overlay stays across inner elements, and the first file is imported', async () => {
  const { state } = await renderWithApp(<Shell />)
  const overlay = () => root().querySelector('.drop-overlay')
  // Two enters and one leave keep the drag depth at 1, so the overlay stays. A plain flag would be
  // cleared by that single leave, though the pointer is still inside. The dragend on the window
  // then resets the depth to 0.
  fireEvent.dragEnter(root())
  fireEvent.dragEnter(screen.getByRole('main'))
  fireEvent.dragLeave(root())
  expect(overlay()).not.toBeNull()
  fireEvent.dragEnd(window)
  expect(overlay()).toBeNull()

  const files = [new File([], 'a.md'), new File([], 'b.mp3')]
  // fireEvent returns false when the handler has called preventDefault, which is what keeps the
  // browser from opening the file. The Markdown file comes first, so the note dialog opens and the
  // audio file behind it is ignored.
  expect(fireEvent.drop(root(), { dataTransfer: { files } })).toBe(false)
  expect(state()).toMatchObject({ noteImportDialog: { path: '/dropped/a.md' }, importDialog: null })
})

describe('the activity pill', () => {
  // Starting playback is not enough: the fake audio element reports the sound only when the test
  // emits its playing event.
  async function playing(state: Partial<StoredState> = {}) {
    const app = await renderWithApp(<Shell />, { state: { meetings: [aMeeting()], ...state } })
    act(() => playback.play('m1'))
    act(() => pageAudio.emit('playing'))
    await settle()
    return app
  }

  test('controls the player, and leads to the tab on which it hides', async () => {
    const { actions, state, events } = await playing()
    // 65.4 seconds are cut to 1:05, and the length stays a placeholder until the element reports
    // one. 3600 seconds read 60:00, as minutes are not turned into hours. A meeting without a
    // title falls back to the general word.
    act(() => pageAudio.emit('timeupdate', { currentTime: 65.4 }))
    expect(pill()?.textContent).toBe('Планёрка · 1:05 / --:--')
    act(() => pageAudio.emit('durationchange', { duration: 3600 }))
    act(() => actions.replaceMeeting(aMeeting({ title: '' })))
    expect(pill()?.textContent).toBe('Встреча · 1:05 / 60:00')

    // The order matters: the pause button becomes the resume button, and opening the meeting comes
    // last because it hides the pill.
    for (const name of ['Пауза', 'Продолжить', 'Открыть встречу Встреча']) {
      fireEvent.click(screen.getByRole('button', { name }))
    }
    expect([state().selectedMeetingId, state().meetingTab, pill()]).toEqual(['m1', 'audio', null])

    const onStopped = vi.fn()
    onTestFinished(playback.onStopped(onStopped))
    // Leaving the audio tab brings the pill back, and with it the stop button.
    act(() => actions.go('library'))
    fireEvent.click(screen.getByRole('button', { name: 'Остановить' }))
    expect(onStopped).toHaveBeenCalledWith({ meetingId: 'm1', user: true })
    expect(events().filter(([name]) => name === 'playback_pill_used')).toEqual(
      ['pause', 'resume', 'open', 'stop'].map((action) => ['playback_pill_used', { action }]),
    )
  })

  // Leaving guest mode without an account raises the sign-in gate, which must also clear the
  // playing meeting.
  test('and the sound end at the sign-in screen', async () => {
    const { store } = await playing()
    act(() => store.set({ guestMode: false }))
    expect(playback.getSnapshot().meetingId).toBeNull()
  })

  test('gives way to a recording, whose end also lifts the block on the player', async () => {
    const { store } = await playing()
    act(() => playback.setCaptureBlocked(true))
    act(() => store.set(inPhase('recording')))
    expect(pill()?.className).toBe('floating recording')
    // A paused recording gets no pill of its own, yet still keeps the playback pill away and the
    // player blocked. Both are released at processing, when capture is over.
    act(() => store.set(inPhase('paused')))
    expect([pill(), playback.getSnapshot().captureBlocked]).toEqual([null, true])
    act(() => store.set(inPhase('processing')))
    expect(pill()?.className).toBe('floating playback')
    expect(playback.getSnapshot().captureBlocked).toBe(false)
  })

  test('is all that redraws while audio plays or the clock runs, and progress redraws nothing', async () => {
    // Only the interval and performance clocks are faked. Timeouts stay real, so waiting code that
    // relies on them is not frozen.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
    onTestFinished(() => void vi.useRealTimers())
    // The main layout calls this once for each of its renders.
    const layoutRenders = vi.spyOn(fileDrop, 'useFileDrop')
    const commits = vi.fn()
    const { store, view } = await playing()
    // The Profiler changes the root of the tree, so the shell mounts anew. The counters are
    // cleared after that, to count updates alone.
    view.rerender(
      <Profiler id="shell" onRender={commits}>
        <Shell />
      </Profiler>,
    )
    await settle()
    // Proves that the spy sees the layout render; otherwise the closing check that it was not
    // called could pass for nothing.
    expect(layoutRenders).toHaveBeenCalled()
    layoutRenders.mockClear()
    commits.mockClear()

    for (let step = 1; step <= 60; step++) {
      act(() => pageAudio.emit('timeupdate', { currentTime: step / 4 }))
      act(() => push('kelo:transcribeProgress', { phase: 'asr', progress: step / 60 }))
    }
    // Sixty steps of a quarter second end at 15 seconds, so the shown second changes 15 times. A
    // commit for each time update, or for a progress event, would raise the count.
    expect(commits).toHaveBeenCalledTimes(15)

    act(() => store.set(inPhase('recording')))
    // 307 seconds are 5 minutes and 7 seconds.
    act(() => vi.advanceTimersByTime(307_000))
    expect(pill()?.textContent).toContain('05:07')
    expect(layoutRenders).not.toHaveBeenCalled()
  })
})
