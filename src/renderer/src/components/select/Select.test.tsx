/*
 * Drives the select by keyboard, mouse and scroll inside a clickable card, and checks what it
 * reports and when its list closes. The value stays fixed, since `onChange` is a mock that never
 * feeds a new one back.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { Select } from './Select.tsx'

const options = ['a', 'b', 'c'].map((value) => ({ value, label: value.toUpperCase() }))

function setUp(value: string) {
  const onChange = vi.fn()
  const onCardClick = vi.fn()
  const card = (disabled: boolean) => (
    <article onClick={onCardClick} onKeyDown={vi.fn()}>
      <Select
        options={options}
        value={value}
        onChange={onChange}
        ariaLabel="Project"
        disabled={disabled}
      />
    </article>
  )
  const { rerender } = render(card(false))
  screen.getByRole('combobox').focus()
  return { onChange, onCardClick, setDisabled: (disabled: boolean) => rerender(card(disabled)) }
}

// From "b", the first ArrowDown only opens the list at "b", the second moves to "c" and the third
// stops there. "archive" is not among the options, so the list opens at the first row.
test.each([
  ['b', '{ArrowDown}{ArrowDown}{ArrowDown}{Enter}', ['c']],
  ['b', '{Enter}{ArrowUp}{ArrowUp}{Enter}', ['a']],
  ['a', '{End} ', ['c']],
  ['b', '{ArrowUp}{Enter}', []],
  ['b', '{Home}{Escape}', []],
  ['b', '{Home}{Tab}', []],
  ['archive', '{ArrowUp}{Enter}', ['a']],
])('from "%s", the keys %s close the list and report %j', async (value, keys, reported) => {
  const { onChange } = setUp(value)
  await userEvent.keyboard(keys)
  // Flattening the calls also exposes a value reported twice.
  expect(onChange.mock.calls.flat()).toEqual(reported)
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('a click on a row keeps the focus on the trigger and reaches nothing around the select', async () => {
  const { onChange, onCardClick } = setUp('archive')
  expect(screen.getByRole('combobox').textContent).toBe('archive')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(screen.getByRole('option', { name: 'B' }))
  expect(onChange).toHaveBeenCalledWith('b')
  expect(onCardClick).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(screen.getByRole('combobox'))
})

test('the list closes only once a scroll moves its trigger, and for good when disabled', async () => {
  const { setDisabled } = setUp('a')
  await userEvent.keyboard('{Enter}')
  fireEvent.scroll(screen.getByRole('listbox'))
  // The article contains the trigger, but the trigger's box has not changed, so this scroll is
  // ignored.
  fireEvent.scroll(screen.getByRole('article'))
  expect(screen.queryByRole('listbox')).not.toBeNull()
  // From here the trigger measures 40 px higher. A scroll of the list still doesn't count, because
  // the trigger is not inside the list.
  screen.getByRole('combobox').getBoundingClientRect = () => new DOMRect(0, -40)
  fireEvent.scroll(screen.getByRole('listbox'))
  expect(screen.queryByRole('listbox')).not.toBeNull()
  fireEvent.scroll(screen.getByRole('article'))
  expect(screen.queryByRole('listbox')).toBeNull()

  await userEvent.keyboard('{Enter}')
  setDisabled(true)
  // Enabling it again must not bring back the list that was open before.
  setDisabled(false)
  expect(screen.queryByRole('listbox')).toBeNull()
})
