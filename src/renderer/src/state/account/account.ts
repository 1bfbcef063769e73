import type { MeResponse } from '@kelo/shared-types'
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
  verifyEmailReturnFocus: null,
  codeSentAt: null,
  wrongCodeAnswers: 0,
}

const NOTHING_OPEN: Patch = {
  selectedMeetingId: null,
  settingsOpen: false,
  addingCalendar: false,
  accountOpen: false,
  agentOpen: false,
}

const SIGNED_IN: Patch = {
  ...NOTHING_OPEN,
  guestMode: false,
  projectFilter: null,
  loginIntent: null,
}

interface AccountDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  session: Pick<Session, 'setLaunchRetryDone' | 'dropSessionFlag'>
}

/** Who is signed in. A request that the service refuses rejects as it came, and changes nothing. */
export function createAccount({ store, kelo, session }: AccountDeps) {
  const home = () => (store.get().onboardingDone ? 'library' : 'onboarding')
  const signedOut = (): Patch => ({
    ...NOTHING_OPEN,
    route: isCapturing(store.get().recording.phase) ? 'recording' : 'login',
  })

  const record = createLoaded<MeResponse>({
    load: kelo.refreshMe,
    read: () => store.get().auth ?? undefined,
    write: (auth) => store.set({ auth }),
  })

  function changeAccount(auth: MeResponse | null, patch: Patch): void {
    record.reset()
    store.batch(() => {
      if (!auth) session.dropSessionFlag()
      store.set(({ sessionEpoch }) => ({ ...SESSION_UI_RESET, sessionEpoch: sessionEpoch + 1 }))
      store.set({ auth, ...patch })
    })
  }

  function storeGuestChoice(isGuest: boolean): void {
    kelo.setAuthSkipped(isGuest).catch(logFailure('setAuthSkipped'))
  }

  function onSessionEnded(): void {
    session.setLaunchRetryDone(true)
    changeAccount(null, signedOut())
  }

  const actions = {
    async login(email: string, password: string): Promise<void> {
      const auth = await kelo.login({ email, password })
      changeAccount(auth, { ...SIGNED_IN, route: home() })
      storeGuestChoice(false)
    },

    async register(email: string, password: string, tosConsent: true): Promise<void> {
      const auth = await kelo.register({ email, password, tosConsent })
      // Registration has mailed the first code.
      const codeStep: Patch = { verifyEmailOpen: 'screen', codeSentAt: Date.now() }
      changeAccount(auth, {
        ...SIGNED_IN,
        route: 'onboarding',
        ...(!auth.emailVerified && codeStep),
      })
      storeGuestChoice(false)
    },

    /** Never rejects, and never shows a sign-out that did not happen. */
    async logout(): Promise<void> {
      session.setLaunchRetryDone(true)
      try {
        await kelo.logout()
      } catch (error) {
        logFailure('logout')(error)
        if (await mainHoldsSession()) return session.setLaunchRetryDone(false)
      }
      changeAccount(null, { ...signedOut(), guestMode: false })
      storeGuestChoice(false)
    },

    async deleteAccount(): Promise<void> {
      await kelo.deleteAccount()
      changeAccount(null, { settingsOpen: false })
    },

    refreshAuth: record.reload,
    updateName: (name: string) => record.change(kelo.updateName(name), (_, renamed) => renamed),

    changePassword: (oldPassword: string, newPassword: string) =>
      kelo.changePassword({ oldPassword, newPassword }),

    /** Goes on as a guest. */
    skipAuth(): void {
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

  return { actions, start: () => teardownOf(window.keloCapture?.onAuthLoggedOut(onSessionEnded)) }
}
