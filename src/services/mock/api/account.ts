/*
 * Answers account requests from a shared session object and the demo's switches. The API
 * operations and the account bridge must receive the same `MockSession`, because signing in or out
 * through the first is what `hasSession` of the second reports. Requests that can fail go through
 * `askService` first, so a fault leaves the session as it was. The name lives in the closure of
 * `accountOperations` and lasts as long as its result.
 */
import type { MeResponse } from '@kelo/shared-types'
import type { AccountBridge, KeloApi } from '../../../shared/api/index.ts'
import { PLACEHOLDER_PROFILE } from '../../../shared/placeholderProfile.ts'
import { type MockOverlay, mockOverlays, mockScenario } from '../switches.ts'

const SLOW_ANSWER_MS = 2000

/** What the API and the account bridge of one demo both know. */
export interface MockSession {
  signedOut: boolean
}

// Worded as the real client words them, since the UI tells failures apart by their message.
const backendError = (status: number, code: string) =>
  new Error(`Kelo backend: HTTP ${status} [${code}]`)
const offlineError = () => new Error('Failed to fetch')

/** A request to the cloud service. It fails with the first of `faults` that is switched on. */
async function askService(faults: [MockOverlay, Error][]): Promise<void> {
  if (mockOverlays().has('slow')) await new Promise((done) => setTimeout(done, SLOW_ANSWER_MS))
  // Read again after the wait, so a fault switched on or off during those two seconds still
  // counts. The order of `faults` decides between several: with `registerTaken` and
  // `registerOffline` both on, registering fails with the 409.
  const overlays = mockOverlays()
  for (const [overlay, error] of faults) if (overlays.has(overlay)) throw error
}

/**
 * The guest scenario keeps the session closed even after a sign-in, since `signIn` clears only
 * `signedOut`.
 */
const isOpen = (session: MockSession) => !session.signedOut && mockScenario() !== 'guest'

export function accountOperations(session: MockSession) {
  let name = PLACEHOLDER_PROFILE.name

  const account = (): MeResponse => ({
    email: PLACEHOLDER_PROFILE.email,
    emailVerified: mockScenario() !== 'awaiting',
    name,
    hasCloudConsent: true,
    pdnConsentOutdated: false,
  })

  function signIn(): MeResponse {
    session.signedOut = false
    return account()
  }

  async function signOut(): Promise<void> {
    session.signedOut = true
  }

  return {
    getUser: async () => ({ ...PLACEHOLDER_PROFILE }),
    // Being offline looks the same as being signed out here, namely null, whereas `refreshMe`
    // rejects.
    getAuth: async () => (isOpen(session) && !mockOverlays().has('offline') ? account() : null),
    async login() {
      await askService([['loginInvalid', backendError(401, 'invalid_credentials')]])
      return signIn()
    },
    async register() {
      await askService([
        ['registerTaken', backendError(409, 'email_taken')],
        ['registerOffline', offlineError()],
      ])
      return signIn()
    },
    logout: signOut,
    deleteAccount: signOut,
    async refreshMe() {
      await askService([['offline', offlineError()]])
      return account()
    },
    async updateName(newName) {
      name = newName
      return account()
    },
    resendVerificationEmail: () =>
      askService([['resend429', backendError(429, 'too_many_requests')]]),
    isSessionPersistent: async () => true,
  } satisfies Partial<KeloApi>
}

export function createMockAccountBridge(session: MockSession): AccountBridge {
  return {
    verifyEmailCode: () =>
      askService([
        ['tooMany', backendError(429, 'too_many_requests')],
        ['wrongCode', backendError(400, 'verification_code_invalid')],
      ]),
    hasSession: async () => isOpen(session),
  }
}
