/*
 * Checks that malformed stored text does not break the hidden calendars, and that a toggle
 * outlives the component that made it even though saving throws.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

test.each([
  ['{not json', []],
  ['{"x":true}', []],
  ['[1,"x",null]', ['x']],
])(
  'a stored %s hides %j, and a choice holds even when it cannot be stored',
  async (stored, ids) => {
    vi.spyOn(Storage.prototype, 'getItem').mockReturnValue(stored)
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('full')
    })
    // The storage is read once, as the page loads.
    vi.resetModules()
    const { useHiddenCalendars } = await import('./useHiddenCalendars.ts')

    const firstVisit = renderHook(() => useHiddenCalendars())
    act(() => firstVisit.result.current.toggle('a'))
    firstVisit.unmount()

    // The first hook is unmounted and the mocked storage never changes, so `a` can only come from
    // the module's own store. Of `[1,"x",null]` just the string survives, which gives `x` and `a`.
    expect([...renderHook(() => useHiddenCalendars()).result.current.hidden]).toEqual([...ids, 'a'])
  },
)
