/*
 * Tests the project list through the rendered sidebar, or the whole shell where focus has to move
 * between rows. The API is mocked, and the cases check which calls reach it, what remains on
 * screen and where the focus ends up. Cases about renaming and deleting start from a shared helper
 * that opens the menu of one project; those about creation press the button for a new one.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../../test/support/builders.ts'
import { button, press } from '../../../../../../test/support/page/controls.ts'
import { lateAnswers } from '../../../../../../test/support/page/lateAnswers.ts'
import { renderWithApp, settle } from '../../../../../../test/support/page/startApp.tsx'
import { Shell } from '../../../shell/Shell.tsx'
import { Sidebar } from '../Sidebar.tsx'

/**
 * Replaces the whole value in one change event, and fails unless exactly one text field is on
 * screen.
 */
const typeName = (value: string) =>
  fireEvent.change(screen.getByRole('textbox'), { target: { value } })

/**
 * Starts with the single, selected project А and opens its menu. Without an item the menu is left
 * open.
 */
async function choose(item?: string, view = <Sidebar />) {
  const app = await renderWithApp(view, {
    api: { renameProject: async () => ['Б'] },
    state: { projectsExtra: ['А'], projectFilter: 'А' },
  })
  const actions = button('Действия с проектом')
  // A fired click does not move the focus as a real one does, so the button is focused by hand.
  actions.focus()
  fireEvent.click(actions)
  if (item) fireEvent.click(screen.getByRole('menuitem', { name: item }))
  return app
}

// Columns are the typed text, the key and the expected calls. Spaces around a name are trimmed,
// Escape discards, and an unchanged or blank name sends nothing.
test.each([
  [' Б ', 'Enter', [['А', 'Б']]],
  ['Б', 'Tab', [['А', 'Б']]],
  ['Б', 'Escape', []],
  ['А', 'Enter', []],
  ['  ', 'Enter', []],
])('the name %j, %s and the loss of focus rename %j', async (name, key, calls) => {
  const { kelo } = await choose('Переименовать')
  const field = screen.getByRole('textbox')
  typeName(name)
  fireEvent.keyDown(field, { key })
  // After Enter this loss of focus must not send the rename a second time.
  act(() => field.blur())
  await settle()
  expect(kelo.renameProject.mock.calls).toEqual(calls)
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('the focus goes with the renamed project on screen to its new place', async () => {
  const { kelo } = await choose('Переименовать', <Shell />)
  // Quotes in the new name would break an attribute selector built without escaping.
  kelo.renameProject.mockResolvedValue(['Б', 'В "1"'])
  typeName('В "1"')
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  // The exact text rules out the row as a whole, which also holds the count.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('В "1"'))
})

test('the focus stays with a project that cannot get the name of another', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { kelo, store } = await choose('Переименовать', <Shell />)
  // Б is added only now, so that the menu opened before was the only one to find.
  act(() => store.set({ projectsExtra: ['А', 'Б'] }))
  kelo.renameProject.mockRejectedValue(new Error('PROJECT_EXISTS'))
  typeName('Б')
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  await vi.waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  await settle()
  expect(document.activeElement?.closest('.project-row')?.textContent).toContain('А')
})

test('a deletion locks its dialog while it runs, and can be tried again after a failure', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { kelo } = await choose('Удалить')
  // Holds each deletion until the test answers it by its index, which leaves time to act while it
  // runs.
  const deletions = lateAnswers(kelo.deleteProject)

  fireEvent.click(button('Удалить'))
  // Must have no effect during the deletion: the retry below needs the dialog still open.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  await deletions.refuse(0, 'EBUSY')
  expect(logged).toHaveBeenCalledWith('Kelo: deleteProject failed', expect.any(Error))

  fireEvent.click(button('Удалить'))
  await deletions.answer(1, [])
  expect([screen.queryByRole('dialog'), screen.queryByText('А')]).toEqual([null, null])
})

test('the confirmation closes even when an entry saved meanwhile keeps the project listed', async () => {
  const { kelo, store } = await choose('Удалить')
  const deletions = lateAnswers(kelo.deleteProject)
  await press('Удалить')
  // Arrives while the deletion is pending. The answer then empties the saved list, but this
  // meeting still names А, so the row stays at a count of one.
  store.set({ meetings: [aMeeting({ project: 'А' })] })
  await deletions.answer(0, [])
  screen.getByText('А')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test.each([undefined, 'Переименовать', 'Удалить'])(
  'a narrowing window closes the menu and what it opened, and keeps a typed name (%s)',
  async (item) => {
    const { view, kelo } = await choose(item)
    // Only a typed name is sent when the window narrows; an open deletion dialog goes without
    // deleting.
    const renames = item === 'Переименовать' ? [['А', 'Б']] : []
    if (renames.length > 0) typeName('Б')
    view.rerender(<Sidebar compact />)
    // Widening again shows that the interrupted activity was forgotten and not just hidden.
    view.rerender(<Sidebar />)
    expect(document.querySelector('[data-sidebar-popup], input')).toBeNull()
    expect(document.activeElement).toBe(button('Начать запись'))
    expect([kelo.renameProject.mock.calls, kelo.deleteProject.mock.calls]).toEqual([renames, []])
  },
)

test('the rail widens for a new name, which outlasts a closed window, but no loss of focus', async () => {
  const { state, kelo } = await renderWithApp(<Sidebar />, { state: { sidebarMode: 'collapsed' } })
  fireEvent.click(button('Новый проект'))
  expect(state().sidebarMode).toBe('expanded')
  typeName('Б')
  // The typed text has to survive this event, while the blur below discards it without a call.
  act(() => void window.dispatchEvent(new Event('beforeunload')))
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Б')
  act(() => screen.getByRole('textbox').blur())
  expect([screen.queryByRole('textbox'), kelo.createProject.mock.calls]).toEqual([null, []])
})

test('a double click in the dialog creates the project once, and refuses nothing', async () => {
  const { kelo } = await renderWithApp(<Sidebar compact />)
  kelo.createProject.mockResolvedValue(['Б'])
  fireEvent.click(button('Новый проект'))
  typeName('Б')
  const create = button('Создать проект')
  // Both clicks come before the answer, so the second meets a form that is already busy.
  for (const _ of [1, 2]) fireEvent.click(create)
  await settle()
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(kelo.createProject).toHaveBeenCalledOnce()
})

test.each([false, true])(
  'a name that is taken is refused in words (compact: %s)',
  async (compact) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const { kelo, state } = await renderWithApp(<Sidebar compact={compact} />, {
      state: { route: 'calendar' },
    })
    // The first attempt is refused and later ones succeed, which also tests that the message goes
    // away.
    kelo.createProject.mockRejectedValueOnce(new Error('PROJECT_EXISTS')).mockResolvedValue(['Б'])
    async function create(name: string) {
      // The field may have closed after the refusal, so it is opened again when needed.
      if (!screen.queryByRole('textbox')) fireEvent.click(button('Новый проект'))
      typeName(name)
      if (compact) await press('Создать проект')
      else fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
      await settle()
    }

    await create('б')
    expect(screen.getByRole('alert').textContent).toBe('Проект с таким именем уже существует')
    // A refusal must not navigate; only the successful attempt below opens the library on the new
    // project.
    expect(state().route).toBe('calendar')
    await create('Б')
    expect([screen.queryByRole('alert'), screen.queryByRole('textbox')]).toEqual([null, null])
    expect(state()).toMatchObject({ route: 'library', projectFilter: 'Б' })
  },
)
