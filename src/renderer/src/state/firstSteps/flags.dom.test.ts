/*
 * Checks when the checklist's flags change, what is written through `kelo` and which events are
 * reported. Each test loads an app with chosen settings and meetings, then acts through the
 * player, the actions or the store. Writes and events are compared as whole lists, so a repeated
 * one fails the test too.
 */
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { pageAudio } from '../../../../../test/support/page/fakePage.ts'
import {
  eventLines,
  startSound,
  withFirstSteps,
} from '../../../../../test/support/page/firstSteps.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'
import { buildDemoMeeting, DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'

const own = aMeeting({ id: 'own' })

// Opening the demo, or playing another meeting to its end, leaves the flag false. The second start
// of the demo finds the flag set and is ignored; the unmark clears it, so the third counts again.
// The last word of `first_steps_item_marked demo false` is `manual`.
test('the demo counts once its sound starts, and again after an unmark', async () => {
  const app = await startApp(withFirstSteps({ recordMarked: true }, [buildDemoMeeting(), own]))
  app.actions.openMeeting(DEMO_MEETING_ID)
  startSound('own')
  pageAudio.emit('ended')
  expect(app.state().demoOpened).toBe(false)

  startSound()
  startSound()
  app.actions.setFirstStepMarked('demo', false)
  startSound()
  pageAudio.emit('ended')

  expect(app.kelo.setDemoOpened.mock.calls).toEqual([[true], [false], [true]])
  expect(eventLines(app, /^(first_steps|narration)/)).toEqual([
    'first_steps_item_completed demo',
    'first_steps_item_marked demo false',
    'first_steps_item_unmarked demo',
    'first_steps_item_completed demo',
    'first_steps_item_marked demo false',
    'narration_finished',
  ])
})

// `recordMarked` is set by the user's own meeting as the library loads, and stays true after the
// list is emptied.
test('without a seeded demo the flags are kept, and nothing is reported', async () => {
  const app = await startApp(withFirstSteps({ demoSeeded: false }, [own]))
  app.actions.markAgentAsked()
  app.actions.markAgentAsked()
  app.store.set({ meetings: [] })

  expect(app.state()).toMatchObject({ agentAsked: true, recordMarked: true })
  expect(app.kelo.setAgentAsked.mock.calls).toEqual([[true]])
  expect(app.kelo.setRecordMarked.mock.calls).toEqual([[true]])
  expect(eventLines(app, /^first_steps/)).toEqual([])
})

// With no demo in the list and one own meeting, two items are done by fact, and `agentAsked`
// completes the rest. The loop then goes from false to true twice, and the first time is reported.
// Ticks by hand do not count as `completed agent`.
test('completion is reported once in a run, and not for a checklist that loads complete', async () => {
  const app = await startApp(withFirstSteps({ agentAsked: true }, [own]))
  expect(eventLines(app, /all_completed/)).toEqual([])

  for (const done of [false, true, false, true]) app.actions.setFirstStepMarked('agent', done)
  expect(eventLines(app, /all_completed|completed agent/)).toEqual(['first_steps_all_completed'])
})

// `save` does not wait for the write, so the rejection is logged and the state keeps the new
// value.
test('a flag holds for the run when its write fails', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const app = await startApp(withFirstSteps())
  app.kelo.setChecklistClosed.mockRejectedValue(new Error('disk full'))
  app.actions.closeChecklist()
  await settle()

  expect(app.state().checklistClosed).toBe(true)
  expect(logged).toHaveBeenCalledWith('Kelo: setChecklistClosed failed', expect.any(Error))
})
