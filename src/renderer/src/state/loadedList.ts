import type { StoredState } from './appState.ts'
import type { AppStore } from './appStore.ts'
import { createLoaded, hasFailed } from './loaded.ts'

/** A list that lies in the page's state under `key`, with its `LoadState` beside it. */
export function createLoadedList<Key extends 'templates' | 'agentModels'>(
  store: Pick<AppStore, 'get' | 'set'>,
  key: Key,
  load: () => Promise<StoredState[Key]>,
) {
  const stateKey = `${key}Load` as const
  // TypeScript takes a computed key for any text.
  const set = (change: object) => store.set(change as Partial<StoredState>)

  return createLoaded<StoredState[Key]>({
    load,
    read: () => (store.get()[stateKey] === 'loaded' ? store.get()[key] : undefined),
    write: (list) => set({ [key]: list, [stateKey]: 'loaded' }),
    mark(state) {
      const isRetry = state === 'loading' && hasFailed(store.get()[stateKey])
      set({ [stateKey]: isRetry ? 'retrying' : state })
    },
  })
}
