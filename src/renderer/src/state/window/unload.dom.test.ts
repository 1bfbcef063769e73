/*
 * Checks that `beforeunload` makes the focused field send exactly one `focusout` when the browser
 * itself would send none.
 */
import { expect, test, vi } from 'vitest'
import { leaveFieldAtUnload } from './unload.ts'

test('a quit ends the typing in a field even while another program has the focus', () => {
  const field = document.body.appendChild(document.createElement('input'))
  const left = vi.fn()
  document.addEventListener('focusout', left)
  field.focus()
  // The browser reports no blur then.
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  // With `blur` emptied, the one event counted can only be the one dispatched by hand.
  vi.spyOn(field, 'blur').mockImplementation(() => {})

  const stop = leaveFieldAtUnload()
  window.dispatchEvent(new Event('beforeunload'))
  expect(left).toHaveBeenCalledOnce()
  stop()
})
