/*
 * Plays the demo meeting during the first steps and after them, and checks what reaches the
 * service and the statistics.
 */
import { expect, test } from 'vitest'
import { startAgent } from '../../../../../test/support/page/startAgent.ts'
import { buildDemoMeeting, DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { demoPromptsLeft } from './demoPrompts.ts'

test('the demo answers only its own questions, and those never become history', async () => {
  const agent = await startAgent({
    state: { meetings: [buildDemoMeeting()], checklistClosed: false },
  })
  const { app, service } = agent
  app.actions.openMeeting(DEMO_MEETING_ID)
  await agent.ask('свой вопрос')
  // The first prompt is skipped, which leaves one unasked for the end of the test.
  for (const prompt of demoPromptsLeft(agent.state()).slice(1)) agent.askDemoPrompt(prompt)
  expect(service.requests).toEqual([])
  expect(app.events().filter(([name]) => name === 'demo_agent_prompt_used')).toEqual([
    ['demo_agent_prompt_used', { prompt: 'summary' }],
    ['demo_agent_prompt_used', { prompt: 'search' }],
  ])

  app.store.set({ checklistClosed: true })
  await agent.ask('свой вопрос')
  // With the checklist closed the same meeting is asked about as usual, yet the two demo answers
  // in the thread add nothing to the history.
  expect(service.requests).toMatchObject([{ meetingId: DEMO_MEETING_ID, history: [] }])

  // One is left, and has to wait for the question that is being answered.
  for (const prompt of demoPromptsLeft(agent.state())) agent.askDemoPrompt(prompt)
  expect(demoPromptsLeft(agent.state())).toMatchObject([{ id: 'demo-about' }])
})
