/*
 * Changes who is signed in, and keeps the rest of the state in step. Sign-ins pass through signIn
 * and sign-outs through signOut, and both end in changeAccount, which moves sessionEpoch so that
 * requests begun for the previous account can tell that they are out of date. The session module
 * is told of each outcome, because its background probes could otherwise sign somebody in again.
 */
import type { MeResponse } from '@kelo/shared-types'
import { createGeneration } from '../../../../shared/generation.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { LoginIntent, StoredState } from '../appState.ts'
import { createLoaded } from '../loaded.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { isCapturing } from '../recordingState.ts'
import { mainHoldsSession, type Session } from './session.ts'

type Patch = Partial<StoredState>

/** Nothing of this may pass from one account to the next. */
const SESSION_UI_RESET: Patch = {
  verifyEmailOpen: false,
  verifyEmailJustSent: false,
  codeSentAt: null,
  wrongCodeAnswers: 0,
}

const NOTHING_OPEN: Patch = {
  accountOpen: false,
  settingsOpen: false,
  selectedMeetingId: null,
  agentOpen: false,
}

/**
 * The route is missing on purpose: each way of signing in adds its own through patchFor.
 */
const SIGNED_IN: Patch = {
  ...NOTHING_OPEN,
  sessionPersisted: true,
  loginRequested: false,
  restoreUnavailable: false,
  guestMode: false,
  projectFilter: null,
  loginIntent: null,
}

interface AccountDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  session: Pick<Session, 'setLaunchRetryDone' | 'onSignedIn' | 'dropSessionFlag'>
}

export type Account = ReturnType<typeof createAccount>

/** Who is signed in. A request that the service refuses rejects as it came, and changes nothing. */
export function createAccount({ store, kelo, session }: AccountDeps) {
  const home = () => (store.get().onboardingDone ? 'library' : 'onboarding')
  // Computed at the moment of the sign-out, so that a recording under way keeps its screen.
  const signedOut = (): Patch => ({
    ...NOTHING_OPEN,
    route: isCapturing(store.get().recording.phase) ? 'recording' : 'login',
  })

  const signIns = createGeneration()
  const record = createLoaded<MeResponse>({
    load: kelo.refreshMe,
    read: () => store.get().auth ?? undefined,
    write: (auth) => store.set({ auth }),
  })

  // The patch is spread last and so wins over the resets: after a registration, verifyEmailOpen
  // ends as 'screen' although SESSION_UI_RESET says false.
  function changeAccount(auth: MeResponse | null, patch: Patch): void {
    record.reset()
    store.set(({ sessionEpoch, visits }) => ({
      ...SESSION_UI_RESET,
      sessionEpoch: sessionEpoch + 1,
      visits: visits + 1,
      auth,
      ...patch,
    }))
  }

  // Dropping the flag also discards a hasSession answer still under way, which could set it again.
  function signOut(patch: Patch): void {
    store.batch(() => {
      session.dropSessionFlag()
      changeAccount(null, patch)
    })
  }

  async function signIn(
    request: Promise<MeResponse | null>,
    patchFor: (auth: MeResponse | null) => Patch,
  ): Promise<void> {
    // A later sign-in or cancelSignIn takes the next generation, and isWanted then turns false.
    const isWanted = signIns.next()
    const auth = await request
    if (!isWanted()) {
      // It was left in the very moment in which it succeeded.
      await kelo.logout()
      return
    }
    changeAccount(auth, { ...SIGNED_IN, ...patchFor(auth) })
    // Must follow changeAccount. For an unknown account this starts a probe that remembers the
    // epoch at once: if the change moves it from 3 to 4, a probe started earlier would hold 3 and
    // its answer would be dropped.
    session.onSignedIn(auth !== null)
    storeGuestChoice(false)
  }

  function storeGuestChoice(isGuest: boolean): void {
    kelo.setAuthSkipped(isGuest).catch(logFailure('setAuthSkipped'))
  }

  function onSessionEnded(): void {
    session.setLaunchRetryDone(true)
    signOut(signedOut())
  }

  const actions = {
    login: (email: string, password: string) =>
      signIn(kelo.login({ email, password }), () => ({ route: home() })),

    // A null account counts as unverified, so the code step opens for it too. The session module
    // closes the step if a later probe shows a confirmed address.
    register: (email: string, password: string, tosConsent: true) =>
      signIn(kelo.register({ email, password, tosConsent }), (auth) => ({
        route: 'onboarding',
        // Registration has mailed the first code.
        ...(!auth?.emailVerified && { verifyEmailOpen: 'screen', codeSentAt: Date.now() }),
      })),

    /** Gives up a sign-in or a registration that is under way. */
    cancelSignIn(): void {
      signIns.next()
      kelo.cancelSignIn().catch(logFailure('cancelSignIn'))
    },

    /** Never rejects, and never shows a sign-out that did not happen. */
    async logout(): Promise<void> {
      // Set before the request, so that a probe answering during the sign-out is dropped.
      session.setLaunchRetryDone(true)
      try {
        await kelo.logout()
      } catch (error) {
        logFailure('logout')(error)
        // The session is still there, so the account stays as it is and probes may apply their
        // answers again.
        if (await mainHoldsSession()) return session.setLaunchRetryDone(false)
      }
      // Guest mode ends here explicitly, since signedOut leaves it alone, as a forced sign-out
      // does.
      signOut({ ...signedOut(), guestMode: false })
      storeGuestChoice(false)
    },

    // A refusal rejects before anything changes. Afterwards the route and the other panels stay as
    // they are, and the new epoch alone turns late probes away.
    async deleteAccount(): Promise<void> {
      await kelo.deleteAccount()
      signOut({ settingsOpen: false })
    },

    refreshAuth: record.reload,
    // The answer replaces the whole record, not just the name.
    updateName: (name: string) => record.change(kelo.updateName(name), (_, renamed) => renamed),

    changePassword: (oldPassword: string, newPassword: string) =>
      kelo.changePassword({ oldPassword, newPassword }),

    /** Goes on as a guest. */
    skipAuth(): void {
      // Neither the account nor the epoch changes here, so this flag is all that stops a late
      // probe from signing the guest in.
      session.setLaunchRetryDone(true)
      storeGuestChoice(true)
      store.set({ guestMode: true, route: home(), restoreUnavailable: false })
    },

    /** Leaves guest mode, or an offline session, for the sign-in screen. */
    requestSignIn(loginIntent: LoginIntent = { mode: 'login' }): void {
      storeGuestChoice(false)
      store.set({
        loginIntent,
        loginRequested: true,
        guestMode: false,
        settingsOpen: false,
        accountOpen: false,
      })
    },
  }

  return {
    actions,
    changeRecord: record.change,
    start: () => teardownOf(window.keloCapture?.onAuthLoggedOut(onSessionEnded)),
  }
}
