/*
 * Hands lowerOwnPriority a setter that throws, and checks that it does not rethrow and that its
 * warning names only the error's class.
 */
import { expect, test, vi } from 'vitest'
import { lowerOwnPriority } from './priority.ts'

test('a refused change of priority costs one warning, without the text of the error', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const refuse = vi.fn(() => {
    throw new Error('denied for alice')
  })
  lowerOwnPriority(refuse)

  // Node's PRIORITY_BELOW_NORMAL is 10.
  expect(refuse.mock.calls).toEqual([[10]])
  expect(warn.mock.calls).toEqual([['Kelo: could not lower speech worker priority (Error)']])
})
