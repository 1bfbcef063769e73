/*
 * Renders the card or its ring with an app store around it and checks what is drawn for various
 * settings, meetings and model states. `withFirstSteps` prepares the starting state. Later changes
 * go through the store or the actions inside `act`, so the page has caught up before the next
 * check. Buttons are found by their Russian labels, so a change of wording can fail these tests.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { withFirstSteps } from '../../../../../test/support/page/firstSteps.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { FirstStepsChecklist } from './FirstStepsChecklist.tsx'

const checklist = <FirstStepsChecklist modeCollapsed={false} />

test.each([{ demoSeeded: false }, { checklistClosed: true }])(
  'with %o not even the rail has a ring',
  async (settings) => {
    const { view } = await renderWithApp(
      <FirstStepsChecklist modeCollapsed />,
      withFirstSteps(settings),
    )
    // Empty markup shows that nothing is rendered at all, not merely that the ring is out of
    // sight.
    expect(view.container.innerHTML).toBe('')
  },
)

test('a deleted demo and a meeting of your own are done, and cannot be unmarked', async () => {
  await renderWithApp(checklist, withFirstSteps({}, [aMeeting()]))
  const checks = screen.getAllByRole<HTMLButtonElement>('button', { name: /отметку|Отметить/ })
  // Each pair is pressed and disabled, in the order of the steps; the middle step is still open
  // and can be marked.
  expect(checks.map((check) => [check.getAttribute('aria-pressed'), check.disabled])).toEqual([
    ['true', true],
    ['false', false],
    ['true', true],
  ])

  fireEvent.click(screen.getByRole('button', { name: 'Первые шаги: 2 из 3', expanded: true }))
  // Folding removes the list and the hide link from the page, which leaves the head as the one
  // button.
  expect(screen.getAllByRole('button')).toHaveLength(1)
})

test('until the model is ready, the open record item says so in place of "Show"', async () => {
  const { store } = await renderWithApp(checklist, withFirstSteps())
  const row = () => screen.getAllByRole('listitem')[2]?.textContent

  act(() => store.set({ modelStatus: { state: 'downloading', progress: 41.6 } }))
  // The `$` requires the notice to end the row, so a "Show" label after it would fail the match.
  expect(row()).toMatch(/Загружается модель · 42%$/)
  expect(screen.getAllByRole('button', { name: 'Показать' })).toHaveLength(2)
  act(() => store.set({ modelStatus: { state: 'absent', progress: 0 } }))
  expect(row()).toMatch(/Модель ещё не загружена$/)
  act(() => store.set({ recordMarked: true }))
  // A marked step ends with its description: the notice is gone although the model is still
  // absent.
  expect(row()).toMatch(/видеофайл$/)
})

test('in a narrow window the ring opens the card, also once a mark was put out of sight', async () => {
  const { actions } = await renderWithApp(
    <FirstStepsChecklist modeCollapsed compact />,
    withFirstSteps(),
  )
  const ring = screen.getByRole('button')
  fireEvent.click(ring)
  fireEvent.click(screen.getAllByRole('button', { name: 'Показать' })[0] as HTMLElement)
  expect(screen.queryByRole('dialog')).toBeNull()
  act(() => actions.hideCoach())
  // The coach closed the popover by clearing its anchor, so hiding the coach does not bring the
  // card back; it takes this click.
  fireEvent.click(ring)
  expect(screen.getByRole('region', { name: 'Первые шаги' })).not.toBeNull()
  // By this a double click knows what its first click has opened.
  expect(ring.ariaExpanded).toBe('true')
})
