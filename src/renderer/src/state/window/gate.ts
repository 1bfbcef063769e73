import type { State } from '../appStore.ts'
import { isCapturing } from '../recordingState.ts'

export type Gate = 'launch' | 'restoreError' | 'signIn' | 'verifyEmail' | 'onboarding'

/** What stands between the user and the main layout, if anything. */
export function gateOf(state: State): Gate | null {
  if (!state.loaded) return 'launch'
  // A session can end in the middle of a recording, which then needs its controls.
  if (isCapturing(state.recording.phase)) return null
  if (state.restoreUnavailable && !state.guestMode && !state.loginRequested) return 'restoreError'
  if (!state.signedIn && !state.guestMode) return 'signIn'
  if (state.verifyEmailOpen === 'screen' && state.auth) return 'verifyEmail'
  return state.onboardingDone ? null : 'onboarding'
}
