/*
 * Exercises the date field inside a real modal, with a small owner component that feeds each
 * emitted value back in as a parent would. The tests cover picking days across months, typing a
 * time, and the order in which the popover and the dialog around it close.
 */
import { fireEvent, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { renderIn } from '../../../../../test/support/page/startApp.tsx'
import { Modal } from '../modal/Modal.tsx'
import { DateTimeField } from './DateTimeField.tsx'

const button = (name: string | RegExp) => screen.getByRole('button', { name })
const click = (name: string | RegExp) => fireEvent.click(button(name))
const enter = (name: string, value: string) =>
  fireEvent.change(screen.getByRole('spinbutton', { name }), { target: { value } })

/**
 * Months count from 0, so 9 is October. The 45 seconds are there to show that a picked value drops
 * them.
 */
function openField({ dateOnly = false } = {}) {
  const emitted: Date[] = []
  const onClose = vi.fn()
  function Owner() {
    const [valueMs, setValueMs] = useState(new Date(2026, 9, 15, 14, 30, 45).getTime())
    function change(next: number) {
      emitted.push(new Date(next))
      setValueMs(next)
    }
    return (
      <Modal onClose={onClose}>
        <DateTimeField valueMs={valueMs} onChange={change} dateOnly={dateOnly} />
      </Modal>
    )
  }
  renderIn(<Owner />)
  const trigger = button(/^выбрать дату/)
  fireEvent.click(trigger)
  return { trigger, emitted, onClose }
}

test('a day of another month keeps the time of day, to the whole minute', () => {
  const { trigger, emitted } = openField({ dateOnly: true })
  expect(trigger.textContent).toBe('15.10.2026')
  expect(screen.getByRole('button', { pressed: true }).ariaLabel).toMatch(/^15 октября 2026/)
  expect(screen.queryByRole('spinbutton')).toBeNull()

  click('следующий месяц')
  // 1 November 2026 is a Sunday, for which getDay() gives 0; the grid has to put it in column 7,
  // not 0.
  expect(button(/^1 ноября/).style.gridColumn).toBe('7')
  expect(screen.queryByRole('button', { pressed: true })).toBeNull()
  click('следующий месяц')
  click('следующий месяц')
  click(/^31 января 2027/)
  // Three steps forward from October reach January of the next year. Paging emits nothing, so the
  // pick is the sole entry.
  expect(emitted).toEqual([new Date(2027, 0, 31, 14, 30)])
  screen.getByText('Январь 2027')
})

test('a typed time is kept within the day, and brings back the month of the value', () => {
  const { trigger, emitted } = openField()
  click('предыдущий месяц')
  // An emptied number input reads as NaN, which must not reach the owner.
  enter('часы', '')
  expect(emitted).toEqual([])

  enter('часы', '25')
  enter('минуты', '7.9')
  // 25 is cut to 23 and 7.9 to 7. Each change builds on the value before it, hence 23:07.
  expect(trigger.textContent).toBe('15.10.2026, 23:07')
  screen.getByText('Октябрь 2026')
})

test('Escape closes the popover before the dialog around it, and the focus is not lost', () => {
  const { trigger, onClose } = openField()
  // Focus has to start inside the popover, since closing hands it to the trigger just in that
  // case.
  button(/^3 октября/).focus()
  fireEvent.keyDown(button(/^3 октября/), { key: 'Escape' })
  expect(trigger.ariaExpanded).toBe('false')
  expect(document.activeElement).toBe(trigger)
  expect(onClose).not.toHaveBeenCalled()

  fireEvent.keyDown(trigger, { key: 'Escape' })
  expect(onClose).toHaveBeenCalledOnce()
})

test('a click beside the dialog closes the popover first, too', async () => {
  const { trigger, onClose } = openField()
  const backdrop = trigger.closest('.overlay') ?? document.body
  await userEvent.click(backdrop)
  expect(trigger.ariaExpanded).toBe('false')
  expect(onClose).not.toHaveBeenCalled()

  await userEvent.click(backdrop)
  expect(onClose).toHaveBeenCalledOnce()
})
