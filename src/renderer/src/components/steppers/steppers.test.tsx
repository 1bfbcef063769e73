/*
 * Runs both steppers under an owner that feeds each change back as the new value, and drives them
 * by keyboard alone. The rows compare the whole list of reported values with what the field shows
 * at the end, so an extra or repeated report fails too.
 */
import { render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { type ReactNode, useState } from 'react'
import { expect, test } from 'vitest'
import { speech } from '../../lib/speech.ts'
import { DurationStepper } from './DurationStepper.tsx'
import { ParticipantStepper } from './ParticipantStepper.tsx'

const lastSaid = () => speech.get().sentences.at(-1)?.text

/** Renders a stepper under an owner that takes every change, and focuses its field. */
function setUp<Value>(
  initial: Value,
  stepper: (value: Value, onChange: (next: Value) => void) => ReactNode,
) {
  const reported: Value[] = []
  function Owner() {
    const [value, setValue] = useState(initial)
    return stepper(value, (next) => {
      reported.push(next)
      setValue(next)
    })
  }
  render(<Owner />)
  const field = screen.getByRole<HTMLInputElement>('spinbutton')
  field.focus()
  // With the text selected, the first digit replaces the initial value instead of being added to
  // it.
  field.select()
  return { reported, field }
}

// In the row with 2000, the 2 is too low to report, 20 and 200 are reported as they are typed, and
// Enter pulls 2000 down to 1440, which ends at 14:00 a day later. In the row with a lone 2, the
// end stays at 15:00 because the value is still 60.
test.each([
  ['4a5', [45], '45', '14:45'],
  ['12345', [12, 123, 1234], '1234', '10:34'],
  ['2', [], '2', '15:00'],
  ['2{Tab}', [5], '5', '14:05'],
  ['2000{Enter}', [20, 200, 1440], '1440', '14:00'],
  ['{Backspace}{Tab}', [], '60', '15:00'],
  ['2{ArrowUp}', [65], '65', '15:05'],
  ['7{ArrowDown}{ArrowDown}', [7, 5], '5', '14:05'],
  ['{Tab}{Enter}', [65], '65', '15:05'],
])('over 60 minutes from 14:00, the keys %s report %j', async (keys, expected, text, end) => {
  // Built from local time, so the start is 14:00 in whatever zone the test runs.
  const startMs = new Date(2026, 0, 5, 14).getTime()
  const { reported, field } = setUp(60, (value, onChange) => (
    <DurationStepper value={value} onChange={onChange} startMs={startMs} />
  ))
  await userEvent.keyboard(keys)
  expect([reported, field.value]).toEqual([expected, text])
  expect(screen.getByText(/^до /).textContent).toBe(`до ${end}`)
})

/**
 * The buttons stand on either side of the field, so one Tab back or forward reaches them.
 */
const MINUS = '{Shift>}{Tab}{/Shift}{Enter}'
const PLUS = '{Tab}{Enter}'

// The last row presses plus twice from 7: the second press comes at the maximum and reports
// nothing.
test.each([
  [null, '3', [3], '3'],
  [2, '9', [8], '8'],
  [2, '0', [null], 'Auto'],
  [2, '{Backspace}', [null], 'Auto'],
  [1, MINUS, [null], 'Auto'],
  [null, PLUS, [1], '1'],
  [7, `${PLUS}{Enter}`, [8], '8'],
])('over %j participants, the keys %s report %j', async (initial, keys, expected, text) => {
  const { reported, field } = setUp(initial, (value, onChange) => (
    <ParticipantStepper
      value={value}
      onChange={onChange}
      autoLabel="Auto"
      decrementAriaLabel="Fewer"
      incrementAriaLabel="More"
      countAriaLabel="Participants"
    />
  ))
  await userEvent.keyboard(keys)
  expect([reported, field.value]).toEqual([expected, text])
  // Only the rows that press a button contain Enter, and typing says nothing.
  if (keys.includes('{Enter}')) expect(lastSaid()).toBe(text)
})

test('a button says the new duration', async () => {
  setUp(60, (value, onChange) => <DurationStepper value={value} onChange={onChange} />)
  await userEvent.keyboard(PLUS)
  expect(lastSaid()).toBe('65 мин')
})
