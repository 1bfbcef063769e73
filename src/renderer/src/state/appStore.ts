import type { ResolvedTheme, UserProfile } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME, projectOf } from '../../../shared/meetings/projects.ts'
import { FALLBACK_USER, profileFromAccount } from '../lib/accountProfile.ts'
import { resolveTheme } from '../lib/browser/colorScheme.ts'
import { createStore, isSame, type Store } from '../lib/store.ts'
import type { StoredState } from './appState.ts'
import { initialState } from './initialState.ts'

/** What follows from the stored state. It is read like the rest, and never set. */
interface Derived {
  resolvedTheme: ResolvedTheme
  /** The session check and the load of the library have both finished. */
  loaded: boolean
  /** The service could not be reached, but there is a session. */
  offlineSignedIn: boolean
  /** What tells an account from a guest; `auth` alone does not. */
  signedIn: boolean
  user: UserProfile
  modelsReady: boolean
  projectNames: string[]
}

export type State = StoredState & Derived
export type AppStore = Store<StoredState, State>

function projectNamesOf(state: StoredState, previous?: State): string[] {
  const { meetings, projectsExtra } = state
  if (previous?.meetings === meetings && previous.projectsExtra === projectsExtra) {
    return previous.projectNames
  }
  const inUse = meetings.map(projectOf)
  const names = [...new Set([...inUse, ...projectsExtra, DEFAULT_PROJECT_NAME])]
  return previous && isSame(names, previous.projectNames) ? previous.projectNames : names
}

function userOf({ auth }: StoredState, previous?: State): UserProfile {
  if (previous?.auth === auth) return previous.user
  return auth ? profileFromAccount(auth) : FALLBACK_USER
}

function withDerived(state: StoredState, previous?: State): State {
  // A session that cannot be read stays on disk, also after the user has turned away from it.
  const hasLeftSession = state.guestMode || state.loginRequested
  const offlineSignedIn = !state.auth && state.sessionPersisted && !hasLeftSession
  return {
    ...state,
    resolvedTheme: resolveTheme(state.theme, state.systemPrefersDark),
    loaded: state.authChecked && state.localLoaded,
    offlineSignedIn,
    signedIn: state.auth !== null || offlineSignedIn,
    user: userOf(state, previous),
    modelsReady: state.modelStatus.state === 'ready',
    projectNames: projectNamesOf(state, previous),
  }
}

export function createAppStore(): AppStore {
  return createStore<State, StoredState>(withDerived(initialState()), withDerived)
}
