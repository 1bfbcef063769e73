/*
 * Runs the coachmark against the application state with fake timers, beside plain buttons that
 * carry a data-coach mark. The tests change a button's rectangle or its mark, let frames pass, and
 * then read the ring's position, the description and the state. Nothing is tracked further until a
 * test advances the clock.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { Profiler } from 'react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { withFirstSteps } from '../../../../../test/support/page/firstSteps.ts'
import { renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import { FIND_TIMEOUT_MS } from '../tracking/trackControl.ts'
import { Coachmark } from './Coachmark.tsx'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The returned rect is the very object that the element reports, so changing it moves the control
 * without any event.
 */
function addControl(mark: string, top = 100) {
  const element = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => element.remove())
  element.dataset.coach = mark
  const rect = new DOMRect(20, top, 160, 32)
  element.getBoundingClientRect = () => rect
  return { element, rect }
}

async function pass(ms: number) {
  await settle()
  act(() => void vi.advanceTimersByTime(ms))
}
const FRAME_MS = 16

/**
 * An inert layer does not count. Undefined means that no ring is drawn.
 */
const ringTop = () =>
  document.querySelector<HTMLElement>('.coach-layer:not([inert]) .coach-ring')?.style.top

test('a control is drawn once it stands still, and then costs no render', async () => {
  const onRender = vi.fn()
  const { rect } = addControl('search')
  const app = await renderWithApp(
    <Profiler id="coach" onRender={onRender}>
      <Coachmark />
    </Profiler>,
  )
  act(() => app.actions.showCoach('search'))
  // One frame at the new place is not enough. The second finds the control still there, and the
  // ring is drawn 4px above its top of 140.
  rect.y = 140
  await pass(FRAME_MS)
  expect(ringTop()).toBeUndefined()
  await pass(FRAME_MS)
  expect(ringTop()).toBe('136px')
  // The control has no accessible name and drops out of this list. What is left is the bubble's
  // own button, with none for skipping, since no step follows.
  expect(screen.getAllByRole('button', { name: /./ }).map((each) => each.textContent)).toEqual([
    'Понятно',
  ])

  onRender.mockClear()
  await pass(1000)
  expect(onRender).not.toHaveBeenCalled()

  // The changes add up on one rect: far out of view, back at 60, then without width at that same
  // place.
  for (const [change, top] of [
    [{ y: 5000 }, undefined],
    [{ y: 60 }, '56px'],
    [{ width: 0 }, undefined],
  ] as const) {
    Object.assign(rect, change)
    await pass(FRAME_MS)
    expect(ringTop()).toBe(top)
  }
})

test('the ring, the description and the press go wherever the mark goes', async () => {
  const app = await renderWithApp(<Coachmark />)
  act(() => app.actions.showCoach('record'))
  // This step outlives the search for its control, so a control that turns up later is still
  // picked up.
  await pass(2 * FIND_TIMEOUT_MS)

  const first = addControl('record').element
  first.setAttribute('aria-describedby', 'own')
  await pass(FRAME_MS)
  const textId = screen.getByText('Нажмите, когда начнётся созвон').id
  expect(first.getAttribute('aria-describedby')).toBe(`own ${textId}`)

  delete first.dataset.coach
  // Once the mark has moved, a click on its former holder must not engage the step, and that
  // element gets back its own description alone.
  const second = addControl('record', 300).element
  await pass(FRAME_MS)
  fireEvent.click(first)
  expect([ringTop(), first.getAttribute('aria-describedby')]).toEqual(['296px', 'own'])
  expect(app.state().coachEngaged).toBe(false)

  // Escape takes away the ring and the description but leaves the control tracked, so the press
  // still counts.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  fireEvent.click(second)
  expect([ringTop(), second.getAttribute('aria-describedby')]).toEqual([undefined, null])
  expect(app.state()).toMatchObject({ coachHidden: true, coachEngaged: true })
})

test.each([
  ['after a while', () => pass(FIND_TIMEOUT_MS)],
  ['at Escape', () => fireEvent.keyDown(document.body, { key: 'Escape' })],
])('without suggested questions their step ends %s, and ticks nothing', async (_, then) => {
  const app = await renderWithApp(<Coachmark />, withFirstSteps())
  // Using the agent moves the sequence on to its questions, for which no control exists here.
  act(() => {
    app.actions.startNarrationChain('agent')
    app.actions.toggleAgent()
  })
  expect(app.state().coach).toBe('agent-questions')

  await then()
  expect(app.state()).toMatchObject({ coach: null, agentAsked: false })
})
