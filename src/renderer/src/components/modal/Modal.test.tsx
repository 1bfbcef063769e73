import { fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { createRef, type ReactNode } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { keepFocus } from '../../lib/browser/focusKeeper.ts'
import { useEscape } from '../overlay/dismissal.ts'
import { Modal } from './Modal.tsx'

function Popup({ onEscape }: { onEscape: () => void }) {
  useEscape(onEscape)
  return null
}

test.each([
  ['backdrop', 'backdrop', 1, 1],
  ['backdrop', 'backdrop', 2, 0],
  ['card', 'backdrop', 1, 0],
  ['backdrop', 'card', 1, 0],
] as const)(
  'pointer 1 down on the %s, then up on the %s by pointer %i: %i closes',
  (down, up, pointerId, closes) => {
    const onClose = vi.fn()
    const { container } = render(<Modal onClose={onClose}>Text</Modal>)
    const targets = {
      card: screen.getByRole('dialog'),
      backdrop: container.firstElementChild ?? container,
    }
    fireEvent.pointerDown(targets[down], { pointerId: 1 })
    fireEvent.pointerUp(targets[up], { pointerId })
    expect(onClose).toHaveBeenCalledTimes(closes)
  },
)

test('the focus goes where the caller wants it, and back to where it was', () => {
  onTestFinished(keepFocus())
  const initialFocusRef = createRef<HTMLInputElement>()
  render(<input />)
  const opener = screen.getByRole('textbox')
  opener.focus()
  const { unmount } = render(
    <Modal onClose={vi.fn()} initialFocusRef={initialFocusRef}>
      <input />
      <input ref={initialFocusRef} />
    </Modal>,
  )
  expect(document.activeElement).toBe(initialFocusRef.current)
  unmount()
  expect(document.activeElement).toBe(opener)
})

test.each<[string, ReactNode]>([
  ['nothing focusable', 'Text'],
  [
    'a last button that Tab skips',
    <>
      <input />
      <button type="button" tabIndex={-1} />
    </>,
  ],
  [
    'a last group of radio buttons',
    <>
      <input type="radio" name="kind" defaultChecked />
      <input type="radio" name="kind" />
    </>,
  ],
])('Tab stays in a dialog with %s', async (_, content) => {
  render(
    <>
      <input />
      <Modal onClose={vi.fn()}>{content}</Modal>
      <input />
    </>,
  )
  const card = screen.getByRole('dialog')
  await userEvent.tab()
  expect(card.contains(document.activeElement)).toBe(true)
  card.focus()
  await userEvent.tab({ shift: true })
  expect(card.contains(document.activeElement)).toBe(true)
})

test('Escape goes to the newest pop-up, unless a dialog has opened over it', async () => {
  const closed: string[] = []
  render(<Popup onEscape={() => closed.push('older')} />)
  render(<Popup onEscape={() => closed.push('newer')} />)
  await userEvent.keyboard('{Escape}')
  render(<Modal onClose={() => closed.push('dialog')}>Text</Modal>)
  await userEvent.keyboard('{Escape}')
  expect(closed).toEqual(['newer', 'dialog'])
})

test('the topmost dialog still answers keys after the focused control has gone', async () => {
  const closed: string[] = []
  render(<Modal onClose={() => closed.push('lower')}>Text</Modal>)
  const upper = (key: string) => (
    <Modal onClose={() => closed.push('upper')}>
      <input key={key} />
    </Modal>
  )
  render(upper('first')).rerender(upper('second'))
  expect(document.activeElement).toBe(document.body)
  await userEvent.keyboard('{Escape}{Tab}')
  expect(closed).toEqual(['upper'])
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})
