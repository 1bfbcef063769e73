/*
 * Deletes the rows of a rendered list one after another and checks where the focus lands. Each
 * step starts from the focus that the one before has left.
 */
import { render, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepFocus, passToNextRow } from './focusKeeper.ts'

const view = (rows: string[]) => (
  <main>
    <h1>Записи</h1>
    <ul>
      {rows.map((row) => (
        <li key={row} ref={passToNextRow}>
          <button type="button">{row}</button>
        </li>
      ))}
    </ul>
    <button type="button">Ещё</button>
  </main>
)

const focused = () => document.activeElement?.textContent

test('the focus of a deleted row goes to the next, then to the one before, then to the heading', async () => {
  onTestFinished(keepFocus())
  const { rerender } = render(view(['а', 'б', 'в']))
  screen.getByText('б').focus()
  for (const [rows, next] of [
    [['а', 'в'], 'в'],
    [['а'], 'а'],
    [[], 'Записи'],
  ] as const) {
    rerender(view([...rows]))
    // The focus is handed on in a timeout after the change is observed, not during the render.
    await vi.waitFor(() => expect(focused()).toBe(next))
  }
})
