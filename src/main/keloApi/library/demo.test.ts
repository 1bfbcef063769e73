/*
 * Checks that the choice to add the demo is made once and survives failures. Each test calls
 * decideDemoOnce directly, then reads the outcome from the settings and the list of meetings.
 */
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../test/support/builders.ts'
import { testFacade, testInstallation } from '../../../../test/support/facade/testFacade.ts'
import { DEMO_MEETING_ID } from '../../../shared/demo/demoMeeting.ts'

test('a library that has meetings gets no demo, even once it is emptied', async () => {
  const installation = testInstallation()
  await installation.seed(aMeeting({ id: 'm1' }))
  const { kelo, api, settings } = installation.launch()

  await kelo.decideDemoOnce()
  await api.deleteMeeting('m1')
  // The library is empty by now, so only the recorded demoDecided keeps the demo out.
  await kelo.decideDemoOnce()

  expect(settings.read()).toEqual({ demoDecided: true, demoSeeded: false })
  expect(await api.listMeetings()).toEqual([])
})

test('a decision that could not be recorded is completed later, without a second demo', async () => {
  const { kelo, api, settings } = testFacade()
  // Fails the first write only. The demo is then in the library while the settings still call for
  // a decision.
  vi.spyOn(settings, 'patch').mockImplementationOnce(() => {
    throw new Error('disk full')
  })

  await kelo.decideDemoOnce()
  await api.renameMeeting({ meetingId: DEMO_MEETING_ID, title: 'Моё' })
  // Finds the demo by its id, so the new title does not matter and no second one is added.
  await kelo.decideDemoOnce()

  expect(settings.read()).toEqual({ demoDecided: true, demoSeeded: true })
  expect(await api.listMeetings()).toMatchObject([{ title: 'Моё', hasAudio: true }])
})

test('without its narration the demo is still added, and no path is logged', async () => {
  const logged = vi.spyOn(console, 'error')
  const { kelo, api } = testFacade({ config: { demoAudioPath: '/private/absent.wav' } })

  await kelo.decideDemoOnce()

  expect(await api.listMeetings()).toMatchObject([{ id: DEMO_MEETING_ID, hasAudio: false }])
  // Comparing all calls shows that the error's name alone was logged, without its message, which
  // could hold the path.
  expect(logged.mock.calls).toEqual([['Kelo: demo audio attach failed:', 'Error']])
})
