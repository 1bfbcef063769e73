/*
 * Plays the demo on a fake audio element with the narration guide mounted, and checks when hints
 * come, when the narration is held and what is reported. Tests move the playhead through
 * timeupdate events or single frames, then read the player's status, the drawn ring or the event
 * lines. The paragraph times are those of the demo itself.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pageAudio } from '../../../../../test/support/page/fakePage.ts'
import {
  eventLines,
  startSound,
  withFirstSteps,
} from '../../../../../test/support/page/firstSteps.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { playback } from '../../playback/playback.ts'
import { idleRecording } from '../../state/recordingState.ts'
import { NarrationGuide } from './NarrationGuide.tsx'

beforeEach(() => {
  vi.useFakeTimers()
  // Gives the controls a size, since one without width gets no ring.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(20, 20, 80, 30))
})
afterEach(() => void vi.useRealTimers())

/**
 * The buttons stand in the page before the sound starts, because a hint that does not find its
 * control is used up.
 */
async function playDemo(settings = {}) {
  const app = await renderWithApp(
    <>
      {['agent', 'record', 'import'].map((mark) => (
        <button key={mark} type="button" data-coach={mark} />
      ))}
      <NarrationGuide />
    </>,
    withFirstSteps(settings),
  )
  act(() => startSound())
  return app
}

/** No frame passes, as in a window in the background. */
const playTo = (currentTime: number) => act(() => pageAudio.emit('timeupdate', { currentTime }))
const nextFrame = () => act(() => void vi.advanceTimersToNextFrame())
const status = () => playback.getSnapshot().status

test('a seek is not taken for playing by a frame that comes before its announcement', async () => {
  const app = await playDemo()
  playTo(37)
  act(app.actions.toggleAgent)

  // The playhead has jumped but no event has said so yet. A frame in this gap must not read the
  // move from 37 to 60 as the narration running on, which would hold it.
  Object.assign(pageAudio, { currentTime: 60, seeking: true })
  nextFrame()
  act(() => pageAudio.emit('seeking'))
  act(() => pageAudio.emit('seeked', { seeking: false }))
  expect(status()).toBe('playing')

  // Plain playing does hold: 90 lies past the next hinted paragraph, so the playhead is taken back
  // to its start at 74.
  playTo(90)
  expect([status(), pageAudio.currentTime]).toEqual(['paused', 74])
})

test('a guided recording holds the narration until it stops, also with its step put away', async () => {
  const app = await playDemo()
  playTo(55)
  act(() =>
    app.store.set({
      coach: 'record-stop',
      coachEngaged: true,
      recording: { ...idleRecording(''), phase: 'recording' },
    }),
  )
  // Just past 74, so the hold sets in. Hiding the step does not release it while the recording
  // runs.
  playTo(74.2)
  act(app.actions.hideCoach)
  expect(status()).toBe('paused')

  act(() => app.store.set({ recording: idleRecording('') }))
  // Playback has been asked to go on, but no sound has started yet. The log below has no pause,
  // because the guide's own hold is not reported as the listener's.
  expect(status()).toBe('loading')
  expect(eventLines(app, /gated|paused/)).toEqual(['narration_gated record'])
})

test('a hint comes once in a run, and the record hint not while recording', async () => {
  const app = await playDemo()
  playTo(91)
  nextFrame()
  fireEvent.click(screen.getByRole('button', { name: 'Понятно' }))
  playTo(93)
  act(() => void vi.advanceTimersByTime(200))
  expect(document.querySelector('.coach-ring')).toBeNull()

  // Stopping and loading again begins a new run, which forgets the used hints, so the same
  // position hints once more.
  act(() => playback.stop())
  act(() => playback.load(DEMO_MEETING_ID))
  pageAudio.currentTime = 93
  act(() => startSound())
  nextFrame()
  expect(screen.getByRole('status').textContent).toContain('Загрузите аудио')

  // A paused recording still counts as recording. Going back from 93 to 55 would otherwise arm the
  // record hint again.
  act(() => app.store.set({ recording: { ...idleRecording(''), phase: 'paused' } }))
  playTo(55)
  expect(app.state().coach).toBeNull()
})

test('listening is reported with the checklist closed, where nothing is hinted', async () => {
  const frames = vi.spyOn(window, 'requestAnimationFrame')
  const app = await playDemo({ checklistClosed: true })
  expect(frames).not.toHaveBeenCalled()
  frames.mockRestore()
  // Position 21 and the return to 20 lie in a paragraph already reached, so they add no line. The
  // pause and the stop name paragraph 2, where the playhead is, not the furthest one, 4.
  for (const seconds of [20, 21, 40, 20]) playTo(seconds)
  act(playback.pause)
  act(() => startSound())
  act(() => playback.stop({ user: true }))

  // Neither the application's own stop nor that of a demo that never played is the listener's.
  act(() => startSound())
  act(() => playback.stop())
  act(() => playback.load(DEMO_MEETING_ID))
  act(() => playback.stop({ user: true }))

  expect(eventLines(app, /^(narration|coach)/)).toEqual([
    'narration_started',
    'narration_paragraph_reached 1',
    'narration_paragraph_reached 2',
    'narration_paragraph_reached 4',
    'narration_paused 2',
    'narration_stopped 2',
    'narration_started',
    'narration_paragraph_reached 1',
  ])
})
