import type { State } from '../state/appStore.ts'

export type Gate = 'launch' | 'restoreError' | 'signIn' | 'verifyEmail' | 'onboarding'

/** What stands between the user and the main layout, if anything. */
export function gateOf(state: State): Gate | null {
  if (!state.loaded) return 'launch'
  if (state.restoreUnavailable && !state.guestMode && !state.loginRequested) return 'restoreError'
  if (!state.signedIn && !state.guestMode) return 'signIn'
  if (state.verifyEmailOpen === 'screen' && state.auth) return 'verifyEmail'
  return state.onboardingDone ? null : 'onboarding'
}
