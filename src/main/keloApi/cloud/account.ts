import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { guarded } from '../../../shared/listeners.ts'
import { PLACEHOLDER_PROFILE } from '../../../shared/placeholderProfile.ts'
import type { AnalyticsClient } from '../../analytics/analyticsClient.ts'
import { createRestoreReports } from '../../analytics/restoreReports.ts'
import type { BackendClient } from '../../backend/backendClient.ts'
import { ACCOUNT_CHANGED_MESSAGE } from '../../backend/errors.ts'
import type { TokenStore } from '../../backend/tokenStore.ts'
import type { Machine } from '../../shell/desktop.ts'
import type { Members } from '../members.ts'
import type { AccountState } from './accountState.ts'
import { createDeviceHash } from './deviceHash.ts'

/** The page shows nothing else meanwhile. It covers a refused read, a refresh and a second read. */
const RESTORE_TIMEOUT_MS = 8000

interface AccountDeps {
  backend: BackendClient
  account: AccountState
  store: Pick<RealMeetingStore, 'deleteAgentConversationsOf'>
  tokenStore: Pick<TokenStore, 'isAvailable'>
  analytics: Pick<AnalyticsClient, 'track'>
  machine: Pick<Machine, 'id'>
}

export function accountMembers(deps: AccountDeps) {
  const { backend, account, store, tokenStore, analytics, machine } = deps
  const deviceHash = createDeviceHash(machine.id)
  const reports = createRestoreReports()

  function forget(email: string): void {
    account.markLocalConsent(email, false)
    guarded(store.deleteAgentConversationsOf, "Kelo: a deleted account's chats stay")(email)
  }

  return {
    async getAuth() {
      const isSameAccount = account.watch()
      const knowsConsent = account.watchConsent()
      const outcome = await backend.restore(RESTORE_TIMEOUT_MS)

      if (outcome === 'timeout') {
        console.warn('Kelo: session restore timed out')
        if (reports.shouldReportAuthRestoreTimeout()) analytics.track('auth_restore_timeout')
        return null
      }
      if (outcome === 'unavailable') {
        console.warn('Kelo: session restore unavailable — keychain unreadable after retries')
        if (reports.shouldReportAuthRestoreUnavailable())
          analytics.track('auth_restore_unavailable')
        return outcome
      }

      // A sign-in or a sign-out that landed meanwhile owns the session.
      if (!isSameAccount()) {
        if (outcome) throw new Error(ACCOUNT_CHANGED_MESSAGE)
        return null
      }
      // A failed request says nothing about who is signed in; the end of the session does.
      if (outcome || !backend.hasSession()) account.acceptMe(outcome, knowsConsent)
      return outcome
    },

    async login({ email, password }) {
      return account.acceptMe(await backend.login(email, password, deviceHash()))
    },
    async register({ email, password, tosConsent }) {
      const me = await backend.register(email, password, tosConsent, deviceHash())
      // What is on record is that of an earlier account, which was deleted on another device.
      forget(me?.email ?? email)
      return account.acceptMe(me)
    },
    cancelSignIn: async () => backend.cancelSignIn(),

    async logout() {
      // The client first reads the stored token, and nothing may be sent for this account meanwhile.
      account.acceptMe(null)
      await backend.logout()
    },

    async refreshMe() {
      const knowsConsent = account.watchConsent()
      return account.acceptMe(await account.forThisSession(() => backend.getMe()), knowsConsent)
    },
    updateName: (name) => account.forThisSession(() => backend.updateProfile(name)),
    changePassword: (request) => backend.changePassword(request),

    async deleteAccount() {
      const email = account.email()
      await backend.deleteAccount()
      if (email) forget(email)
    },

    resendVerificationEmail: (email, kind) => backend.resendVerification(email, kind),
    reacceptPdnConsent: () => backend.reacceptPdnConsent(),
    isSessionPersistent: async () => tokenStore.isAvailable(),
    getUser: async () => PLACEHOLDER_PROFILE,
  } satisfies Members
}
