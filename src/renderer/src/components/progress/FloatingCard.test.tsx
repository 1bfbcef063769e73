/*
 * Checks dragging, clicking and the return of focus on a floating card, using synthetic pointer
 * events. Elements have no layout here, so a card's box is empty at the origin and the pointer's
 * last point alone decides the corner.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { keepFocus } from '../../lib/browser/focusKeeper.ts'
import { FloatingCard } from './FloatingCard.tsx'

beforeEach(() => {
  // The chosen corner is stored, and would otherwise carry over into the next test.
  localStorage.clear()
  // A press on the card's surface calls this, and a synthetic press has no real pointer to
  // capture.
  Element.prototype.setPointerCapture = () => {}
})

/** Presses at the window's origin, where a card without layout lies, and lets go at the last point. */
function drag(element: HTMLElement, ...path: [number, number][]) {
  const points = path.map(([clientX, clientY]) => ({ clientX, clientY }))
  fireEvent.pointerDown(element)
  for (const point of points) fireEvent.pointerMove(element, point)
  fireEvent.pointerUp(element, points.at(-1))
  fireEvent.click(element)
}

test('a drag sets the corner of later cards and is no click; a slip of the hand is one', () => {
  const onClick = vi.fn()
  render(<FloatingCard role="status" onClick={onClick} />)
  const card = screen.getByRole('status')
  // A move of 3 px stays under the threshold of 4, so the click goes through.
  drag(card, [3, 0])
  expect(card.className).toBe('dl-card dl-corner-br')

  // Once 5 px away it is a drag, and coming back to the start does not undo that.
  drag(card, [5, 0], [0, 0])
  expect(card.className).toBe('dl-card dl-corner-tl')
  drag(card, [window.innerWidth, 10])
  expect(onClick).toHaveBeenCalledOnce()

  // A card reads the stored corner when it mounts, so this one starts where the first was dropped.
  render(<FloatingCard role="alert" />)
  expect(screen.getByRole('alert').className).toBe('dl-card dl-corner-tr')
})

test('a press on a button of the card never moves it', () => {
  render(
    <FloatingCard role="status">
      <button type="button">Скрыть</button>
    </FloatingCard>,
  )
  drag(screen.getByRole('button'), [10, 10])
  expect(screen.getByRole('status').className).toBe('dl-card dl-corner-br')
})

test('who puts a card away goes on where the focus was', async () => {
  onTestFinished(keepFocus())
  const view = (hasCard: boolean) => (
    <main>
      <h1>Планёрка</h1>
      <textarea />
      {hasCard && (
        <FloatingCard>
          <button type="button">Скрыть</button>
        </FloatingCard>
      )}
    </main>
  )
  const { rerender } = render(view(true))
  screen.getByRole('textbox').focus()
  screen.getByRole('button').focus()
  rerender(view(false))
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByRole('textbox')))
})
