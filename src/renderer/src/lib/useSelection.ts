/*
 * Connects a store to React, keeping the last selected value between reads.
 */
import { useRef, useSyncExternalStore } from 'react'
import { isSame, type Store } from './store.ts'

/** Redraws its component only when what `select` gives has changed (see `isSame`). */
export function useSelection<State, T>(
  store: Pick<Store<unknown, State>, 'get' | 'subscribe'>,
  select: (state: State) => T,
): T {
  const last = useRef<{ state: State; select: typeof select; value: T }>(null)

  return useSyncExternalStore(store.subscribe, () => {
    const state = store.get()
    const known = last.current
    if (known?.state === state && known.select === select) return known.value
    const fresh = select(state)
    // An equal but newly built list or record is swapped for the old one, since React compares
    // snapshots by identity and would otherwise redraw for nothing.
    const value = known && isSame(known.value, fresh) ? known.value : fresh
    last.current = { state, select, value }
    return value
  })
}
