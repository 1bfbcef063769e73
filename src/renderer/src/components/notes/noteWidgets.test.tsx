/*
 * Checks the note type chip and the character budget through their Russian texts.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepFocus } from '../../lib/browser/focusKeeper.ts'
import { NotesBudget } from './NotesBudget.tsx'
import { NoteTypeChip } from './NoteTypeChip.tsx'

// Removing the type is reported as `undefined`, and choosing the current type again reports
// nothing.
test.each([
  ['Вопрос', [['question']]],
  ['Без типа', [[undefined]]],
  ['Задача', []],
])('choosing "%s" for a task reports %j and gives the focus back', (name, reports) => {
  onTestFinished(keepFocus())
  const onChange = vi.fn()
  render(<NoteTypeChip type="task" atSec={95} onChange={onChange} />)
  const chip = screen.getByRole('button', { name: 'Тип заметки: Задача' })
  // 95 seconds are one minute and 35 seconds.
  expect(chip.ariaDescription).toBe('Время заметки 01:35')

  fireEvent.click(chip)
  expect(document.activeElement).toBe(screen.getByRole('menuitemradio', { checked: true }))
  fireEvent.click(screen.getByRole('menuitemradio', { name }))

  expect(onChange.mock.calls).toEqual(reports)
  expect(screen.queryByRole('menu')).toBeNull()
  expect(document.activeElement).toBe(chip)
})

// The rows stand on the edges: 2249 is one below the first count shown, so nothing renders, and
// 2500 is the limit itself, which adds the message.
test.each([
  [2249, ''],
  [2250, '2 250 / 2 500'],
  [2500, '2 500 / 2 500Достигнут лимит 2 500 символов'],
])('with %i characters used, the budget reads "%s"', (used, text) => {
  expect(render(<NotesBudget used={used} />).container.textContent).toBe(text)
})
