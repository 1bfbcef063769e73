/*
 * Checks which registered window counts as the top one and what subscribers are told. The stack
 * belongs to the module and is shared by these tests, so each window opened here is taken off
 * again when its test ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { isTopModal, registerModal, subscribeModals, userModalCount } from './modalStack.ts'

const addElement = (parent: Element = document.body) =>
  parent.appendChild(document.createElement('div'))

function open(element: Element, automatic?: boolean) {
  const close = registerModal(element, automatic)
  onTestFinished(close)
  return close
}

test('the later window is on top until it closes or leaves the page', () => {
  const windows = [addElement(), addElement(), addElement()] as const
  const [, closeSecond] = windows.map((element) => open(element))
  expect(windows.map(isTopModal)).toEqual([false, false, true])

  windows[2].remove()
  expect(windows.map(isTopModal)).toEqual([false, true, false])
  // An element that has left the page can't be on top, but its entry counts until it is closed.
  expect(userModalCount()).toBe(3)

  closeSecond?.()
  expect(windows.map(isTopModal)).toEqual([true, false, false])
})

test('a window inside another is on top even when the outer one came later', () => {
  const outer = addElement()
  const inner = addElement(outer)
  open(inner)
  open(outer)
  expect([outer, inner].map(isTopModal)).toEqual([false, true])
})

test('listeners see the count of the windows that the user opened', () => {
  const counts: number[] = []
  const unsubscribe = subscribeModals(() => counts.push(userModalCount()))
  const close = open(addElement())
  open(addElement(), true)
  close()
  close()
  unsubscribe()
  // The automatic window leaves the count at 1, and the second `close` removes nothing but still
  // notifies.
  expect(counts).toEqual([1, 1, 0, 0])
})
