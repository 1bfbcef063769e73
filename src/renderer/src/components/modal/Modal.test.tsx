/*
 * Checks how Modal deals with pointer, focus and keys against the page around it: which backdrop
 * presses close it, where the focus stands during and after its life, and which of several open
 * layers gets Escape. The `onClose` handlers here only record the call and unmount nothing, so a
 * dialog that was told to close is still there for the next key or assertion.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { createRef, type ReactNode } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderIn, renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { keepFocus } from '../../lib/browser/focusKeeper.ts'
import { useEscape } from '../overlay/dismissal.ts'
import { Modal } from './Modal.tsx'

/**
 * Renders nothing and only joins the order in which Escape is handed out.
 */
function Popup({ onEscape }: { onEscape: () => void }) {
  useEscape(onEscape)
  return null
}

// In the second row the press stores pointer 1, so a release by pointer 2 does not complete the
// gesture and nothing closes.
test.each([
  ['backdrop', 'backdrop', 1, 1],
  ['backdrop', 'backdrop', 2, 0],
  ['card', 'backdrop', 1, 0],
  ['backdrop', 'card', 1, 0],
] as const)(
  'pointer 1 down on the %s, then up on the %s by pointer %i: %i closes',
  (down, up, pointerId, closes) => {
    const onClose = vi.fn()
    const { container } = renderIn(<Modal onClose={onClose}>Text</Modal>)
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
  renderIn(<input />)
  const opener = screen.getByRole('textbox')
  opener.focus()
  const { unmount } = renderIn(
    <Modal onClose={vi.fn()} initialFocusRef={initialFocusRef}>
      <input />
      <input ref={initialFocusRef} />
    </Modal>,
  )
  expect(document.activeElement).toBe(initialFocusRef.current)
  unmount()
  expect(document.activeElement).toBe(opener)
})

// In the last two rows the final control in the markup is no Tab stop: `tabIndex={-1}` is skipped,
// and a radio group is entered at its checked button only.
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
  // The inputs on both sides give Tab somewhere to go if the dialog fails to hold it.
  renderIn(
    <>
      <input />
      <Modal onClose={vi.fn()}>{content}</Modal>
      <input />
    </>,
  )
  const card = screen.getByRole('dialog')
  await userEvent.tab()
  expect(card.contains(document.activeElement)).toBe(true)
  // Backwards from the card itself, the next stop would be the input before the dialog.
  card.focus()
  await userEvent.tab({ shift: true })
  expect(card.contains(document.activeElement)).toBe(true)
})

test.each([
  [{}, 1],
  [{ automatic: true }, 0],
  [{ isPutAside: true }, 0],
])('a screen that opens beneath a dialog with %j closes it %i times', async (props, closes) => {
  const onClose = vi.fn()
  const view = (
    <Modal onClose={onClose} {...props}>
      Text
    </Modal>
  )
  const { actions } = await renderWithApp(view)
  act(() => actions.go('search'))
  expect(onClose).toHaveBeenCalledTimes(closes)
})

test('Escape goes to the newest pop-up, unless a dialog has opened over it', async () => {
  const closed: string[] = []
  renderIn(<Popup onEscape={() => closed.push('older')} />)
  renderIn(<Popup onEscape={() => closed.push('newer')} />)
  await userEvent.keyboard('{Escape}')
  // Both pop-ups are still mounted, so the second Escape has three candidates.
  renderIn(<Modal onClose={() => closed.push('dialog')}>Text</Modal>)
  await userEvent.keyboard('{Escape}')
  expect(closed).toEqual(['newer', 'dialog'])
})

test('the topmost dialog still answers keys after the focused control has gone', async () => {
  const closed: string[] = []
  renderIn(<Modal onClose={() => closed.push('lower')}>Text</Modal>)
  const upper = (key: string) => (
    <Modal onClose={() => closed.push('upper')}>
      <input key={key} />
    </Modal>
  )
  // The new `key` makes React replace the focused input, which drops the focus to the body. Keys
  // then start outside the card, and only the dialogs' listeners on the document can see them.
  renderIn(upper('first')).rerender(upper('second'))
  expect(document.activeElement).toBe(document.body)
  await userEvent.keyboard('{Escape}{Tab}')
  expect(closed).toEqual(['upper'])
  // The upper dialog holds the only textbox, so Tab has led back into the topmost one.
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})
