/*
 * Checks that an action waits while the mouse is pressed, whichever event ends the press, and
 * otherwise runs at once.
 */
import { fireEvent } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { afterPress, watchPresses } from './presses.ts'

test.each(['mouseUp', 'dragEnd', 'contextMenu'] as const)(
  'what would move the page waits for a press that ends with %s',
  async (end) => {
    onTestFinished(watchPresses())
    const move = vi.fn()
    fireEvent.mouseDown(document.body)
    afterPress(move)
    expect(move).not.toHaveBeenCalled()
    fireEvent[end](document.body)
    // The action runs in a timeout, so that the click can come first.
    await vi.waitFor(() => expect(move).toHaveBeenCalledOnce())

    afterPress(move)
    expect(move).toHaveBeenCalledTimes(2)
  },
)
