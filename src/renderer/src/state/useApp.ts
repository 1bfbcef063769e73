import { createContext, useContext, useMemo, useState } from 'react'
import { useSelection } from '../lib/useSelection.ts'
import type { AppState } from './appState.ts'
import type { AppStore, State } from './appStore.ts'
import type { AppActions, AppCore } from './createApp.ts'

export type AppCtx = { s: AppState } & Omit<State, keyof AppState> & AppActions

export const AppContext = createContext<AppCore | null>(null)

function useCore(): AppCore {
  const app = useContext(AppContext)
  if (!app) throw new Error('useApp outside provider')
  return app
}

/** Redraws only when the selection changes. A list or a record is compared member by member. */
export function useAppState<T>(select: (state: State) => T): T {
  return useSelection(useCore().store, select)
}

/** For a component that holds a project's name. `follow` may set nothing but its own state. */
export function useRenamedProject(
  follow: (renamed: NonNullable<State['renamedProject']>) => void,
): void {
  const renamed = useAppState((state) => state.renamedProject)
  const [followed, setFollowed] = useState(renamed)
  if (renamed === followed) return
  setFollowed(renamed)
  if (renamed) follow(renamed)
}

/** Never redraws, and every action keeps its identity. */
export function useAppActions(): AppActions {
  return useCore().actions
}

/** For a handler that needs the state as it is now, after an `await` for instance. */
export function useGetAppState(): () => State {
  return useCore().store.get
}

/** For a store outside React that follows the application's. */
export function useAppStore(): Pick<AppStore, 'get' | 'watch'> {
  return useCore().store
}

/** All of the state and every action, at the price of a redraw at any change. */
export function useApp(): AppCtx {
  const state = useAppState((whole) => whole)
  const actions = useAppActions()
  return useMemo(() => ({ ...state, ...actions, s: state }), [state, actions])
}
