/*
 * Exercises the speaker name field through its DOM events: what it suggests, how keys move through
 * the list, and when a rename is sent. Each test starts from setUp, which leaves the field focused
 * with its list open.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { SpeakerName } from './SpeakerName.tsx'

function setUp() {
  // Resolves without changing the name prop, so a rename here behaves like a refused one.
  const onRename = vi.fn(async () => false)
  const { unmount } = render(
    <SpeakerName
      speakerKey="1"
      name="Анна"
      attendees={['Анна', 'Ведущий', 'Гость']}
      onRename={onRename}
    />,
  )
  const field = screen.getByRole<HTMLInputElement>('combobox')
  act(() => field.focus())
  return {
    field,
    onRename,
    unmount,
    type: (value: string) => fireEvent.change(field, { target: { value } }),
    press: (key: string) => fireEvent.keyDown(field, { key }),
    options: () => screen.queryAllByRole('option').map((option) => option.textContent),
  }
}

test('offers the other attendees, narrows them as one types, and renames once on a press', () => {
  const { onRename, type, options } = setUp()
  expect(options()).toEqual(['Ведущий', 'Гость'])
  type(' гос')
  expect(options()).toEqual(['Гость'])

  fireEvent.mouseDown(screen.getByRole('option'))
  expect(onRename.mock.calls).toEqual([['Гость']])
  expect(options()).toEqual([])
})

test('offers the names again on a click, an arrow and typing, however the list was closed', () => {
  const { field, type, press, options } = setUp()
  press('Escape')
  expect(options()).toEqual([])
  fireEvent.click(field)
  expect(options()).toEqual(['Ведущий', 'Гость'])
  // Nothing is highlighted and the text is the stored name, so Enter only closes the list.
  press('Enter')
  press('ArrowDown')
  expect(options()).toEqual(['Ведущий', 'Гость'])
  press('Escape')
  type('Вед')
  expect(options()).toEqual(['Ведущий'])
  type('Ан')
  expect(options()).toEqual(['Анна'])
})

test('the arrows wrap round the list, and a refused name gives way to the stored one', async () => {
  const { field, onRename, press } = setUp()
  // Of two names, up from no highlight goes to the second, down wraps to the first, and Enter
  // takes it.
  for (const key of ['ArrowUp', 'ArrowDown', 'Enter']) press(key)
  expect(onRename.mock.calls).toEqual([['Ведущий']])
  expect(field.value).toBe('Ведущий')
  // Lets the pending rename settle, after which the field drops the typed text.
  await act(async () => {})
  expect(field.value).toBe('Анна')
})

test('a name is still being typed while another program has the focus', () => {
  const { field, onRename, type } = setUp()
  type('Бор')
  // Only dispatches the event. The field remains the document's active element, unlike with
  // field.blur() below.
  fireEvent.blur(field)
  expect(onRename).not.toHaveBeenCalled()

  type('Борис')
  act(() => field.blur())
  expect(onRename.mock.calls).toEqual([['Борис']])
})

test('a name is stored once, also when its field goes away right after it was left', async () => {
  const { field, onRename, type, press, unmount } = setUp()
  type('Борис')
  press('Enter')
  await act(async () => {})
  type('Борис')
  press('Enter')
  act(() => field.blur())
  unmount()
  // One call for each finished edit: leaving and unmounting add none while the second is still on
  // its way.
  expect(onRename.mock.calls).toEqual([['Борис'], ['Борис']])
})

test.each([
  ['Борис', 'Escape'],
  ['  ', 'Enter'],
])('"%s" and %s rename nobody', (text, key) => {
  const { field, onRename, type, press } = setUp()
  type(text)
  press(key)
  act(() => field.blur())
  expect(field.value).toBe('Анна')
  expect(onRename).not.toHaveBeenCalled()
})
