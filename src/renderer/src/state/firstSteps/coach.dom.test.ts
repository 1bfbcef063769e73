/*
 * Drives the guided sequences through a running app and checks the step, the state around it and
 * the reported events. `startCoach` gives the app with its actions spread out, and `press` plays
 * one input event in the order that `progress.ts` relies on. The timers are fake, so the step
 * between a press and its advance can be seen. `settle` is awaited where a recording has to get
 * through its asynchronous start.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { anAccount } from '../../../../../test/support/builders.ts'
import {
  eventLines,
  startSound,
  withFirstSteps,
} from '../../../../../test/support/page/firstSteps.ts'
import { startRecordingApp } from '../../../../../test/support/page/recordingApp.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { NO_SEQUENCE } from './coachState.ts'
import type { CoachKey } from './sequences.ts'

// `pressCoach` finishes in a zero-delay timer. With fake timers it waits until `press` advances
// the clock, which lets a test look at the state in between.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function startCoach() {
  const app = await startRecordingApp(withFirstSteps())
  /** One whole input event: the report, the control's own action, and what waited for both. */
  function press(key: CoachKey, ownAction = () => {}) {
    // The report must come first: it notes the pressed step, and the reaction to `ownAction`
    // compares that note with the current step.
    app.actions.pressCoach(key)
    ownAction()
    // Advancing by 0 ms fires the timers that are already due. They clear the note of the press
    // and move on a step that does not wait for the state.
    vi.advanceTimersByTime(0)
  }
  // `step` is a function because the current step has to be read afresh after each action.
  return { ...app, ...app.actions, press, step: () => app.state().coach }
}

test('a step that navigates moves on only by its own control, hidden or not', async () => {
  const app = await startCoach()
  app.store.set({ route: 'search', projectFilter: 'Работа' })
  app.showCoach('demo')
  expect(app.state()).toMatchObject({ route: 'library', projectFilter: null, coach: 'demo' })

  // A press that opens nothing leaves the step where it is, since this step advances on the change
  // of screen. Its timer has also cleared the press, so the `openMeeting` that follows counts as
  // leaving by another way and ends the sequence.
  app.press('demo')
  expect(app.step()).toBe('demo')
  app.openMeeting(DEMO_MEETING_ID)
  expect(app.state()).toMatchObject(NO_SEQUENCE)

  // Hidden, the sequence is still armed: the press and the opening fall in one event, so it moves
  // to `demo-play` and comes back into sight.
  app.showCoach('demo')
  app.hideCoach()
  app.press('demo', () => app.openMeeting(DEMO_MEETING_ID))
  expect(app.state()).toMatchObject({ coach: 'demo-play', coachHidden: false, coachEngaged: true })

  // The start of the demo's sound is what `demo-play` asks for, and it ends the sequence.
  startSound()
  expect(app.step()).toBeNull()
})

test('a menu step goes back when its menu closes, and stale reports change nothing', async () => {
  const app = await startCoach()
  app.showCoach('templates')
  // During the control's own action the step is still the old one; the timer moves it to
  // `templates-settings` afterwards.
  app.press('templates', () => expect(app.step()).toBe('templates'))
  app.coachTargetGone('templates-settings')
  // The first report has already gone back to `templates`, so this repeat and the press of
  // `templates-tab` below do not match the current step and are dropped.
  app.coachTargetGone('templates-settings')
  app.press('templates-tab')
  app.press('templates')
  // Two presses in one event leave two timers. The first moves on to `templates-tab`, and the
  // second finds its step no longer current, so step 3 is shown once.
  app.pressCoach('templates-settings')
  app.press('templates-settings')
  app.press('templates-tab', () => expect(app.step()).toBe('templates-tab'))

  // Completion is reported at the press of the last step, and the end that follows adds no event
  // of its own.
  expect(app.state()).toMatchObject(NO_SEQUENCE)
  expect(eventLines(app, /^(coach|first_steps)/)).toEqual([
    'first_steps_link_opened templates',
    'coach_step_shown templates 1 user',
    'coach_step_shown templates 2 user',
    'coach_step_closed templates 2 target_gone',
    'coach_step_shown templates 1 user',
    'coach_step_shown templates 2 user',
    'coach_step_shown templates 3 user',
    'coach_chain_completed templates user',
  ])
})

test('the agent sequence follows the panel, and "Got it" on its questions ticks the item', async () => {
  const app = await startCoach()
  app.showCoach('agent')
  expect(app.state()).toMatchObject({ selectedMeetingId: DEMO_MEETING_ID, meetingTab: 'audio' })
  app.hideCoach()
  app.toggleAgent()
  expect(app.state()).toMatchObject({ coach: 'agent-questions', coachHidden: false })
  // Closing the panel ends the sequence without ticking the item; the tick needs "Got it" on the
  // questions.
  app.toggleAgent()
  expect(app.state()).toMatchObject({ ...NO_SEQUENCE, agentAsked: false })

  // With the panel already open and no demo to select, the sequence begins at its second step and
  // leaves the screen alone.
  app.store.set({ meetings: [], route: 'search', agentOpen: true })
  app.showCoach('agent')
  expect(app.state()).toMatchObject({ route: 'search', coachFirst: 'agent-questions' })
  app.hideCoach()
  expect(app.state()).toMatchObject({ ...NO_SEQUENCE, agentAsked: true })
})

test("the narration replaces its own sequences, and never the user's", async () => {
  const app = await startCoach()
  app.startNarrationChain('agent')
  app.startNarrationChain('support')
  expect(app.state()).toMatchObject({
    route: 'library',
    coach: 'support',
    coachOrigin: 'narration',
  })

  // A hidden sequence of the user still counts as running, so the narration cannot take its place.
  app.showCoach('calendar')
  app.hideCoach()
  app.startNarrationChain('support')
  expect(app.state()).toMatchObject({ coach: 'calendar', coachOrigin: 'user' })
})

describe('the record sequence', () => {
  test.each(['stopRecording', 'cancelRecording'] as const)('lasts until %s', async (finish) => {
    const app = await startCoach()
    app.startNarrationChain('record')
    app.press('record', app.startRecording)
    // This request falls while the recording is being prepared, and the one below while it runs.
    // Neither replaces the record sequence.
    app.startNarrationChain('calendar')
    await settle()
    app.hideCoach()
    app.startNarrationChain('calendar')
    expect(app.state()).toMatchObject({
      route: 'recording',
      coach: 'record-stop',
      coachHidden: true,
    })

    app[finish]()
    expect(app.state()).toMatchObject(NO_SEQUENCE)
  })

  test('ends at a start from another control, and gives no second step after a skip', async () => {
    const app = await startCoach()
    app.showCoach('record')
    // No press was reported, so the start is not the coached one and the sequence ends as soon as
    // preparation begins.
    app.startRecording()
    expect(app.step()).toBeNull()
    await settle()
    app.cancelRecording()

    app.showCoach('record')
    app.press('record', app.startRecording)
    // The skip lands between the press and the capture. When the capture starts, `record` is no
    // longer current, so `record-stop` does not appear.
    app.dismissCoach('skip')
    await settle()
    expect(app.state()).toMatchObject({ route: 'recording', coach: null })
  })

  test('stays on its first step when the capture fails, and can then be replaced', async () => {
    const app = await startCoach()
    app.kelo.startCapture.mockRejectedValue(new Error('no device'))
    app.startNarrationChain('record')
    app.press('record', app.startRecording)
    await settle()
    expect(app.state()).toMatchObject({ route: 'library', coach: 'record', coachEngaged: true })

    // `coachEngaged` is still true here, so having done a step does not by itself keep the
    // narration out.
    app.startNarrationChain('calendar')
    expect(app.step()).toBe('calendar')
  })
})

describe('the automatic start', () => {
  test('waits for the intro and for the account, and comes once', async () => {
    const app = await startApp(withFirstSteps({ firstStepsAutoShown: false }))
    expect(app.state().coach).toBeNull()
    // A persisted session without `auth` makes `signedIn` true through `offlineSignedIn`, yet the
    // start waits for the account itself.
    app.store.set({ introDone: true, guestMode: false, sessionPersisted: true })
    expect(app.state()).toMatchObject({ signedIn: true, coach: null })

    app.store.set({ auth: anAccount() })
    expect(app.state()).toMatchObject({ coach: 'demo', coachOrigin: 'user' })
    app.actions.dismissCoach('skip')
    app.actions.go('calendar')
    app.actions.go('library')

    // The event says `auto` although `coachOrigin` is `user`. Coming back to the library does not
    // start it a second time.
    expect(app.kelo.setFirstStepsAutoShown.mock.calls).toEqual([[true]])
    expect(eventLines(app, /^coach/)).toEqual([
      'coach_step_shown demo 1 auto',
      'coach_step_closed demo 1 skip',
    ])
  })

  // Each setting is enough on its own to hold the start back, and the flag stays false, so the one
  // automatic start is not used up.
  test.each([{ demoOpened: true }, { checklistClosed: true }, { onboardingDone: false }])(
    'does not come with %o',
    async (settings) => {
      const app = await startApp(withFirstSteps({ firstStepsAutoShown: false, ...settings }))
      app.actions.markIntroDone()
      expect(app.state()).toMatchObject({ coach: null, firstStepsAutoShown: false })
    },
  )
})
