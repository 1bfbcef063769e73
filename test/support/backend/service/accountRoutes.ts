/*
 * Builds the account and session routes of the in-memory backend as tables from "METHOD /path" to
 * handler, which `startBackend` merges into one server. Handlers check the body with `bodyOf` and
 * throw a `Refusal` for a bad request, which the server turns into its reply. The session routes
 * work without `authenticate`, while most account routes call it first and then change the
 * returned account in place. Both tables must get the same `accounts` and `sessions`, or a login
 * would not be known to the account routes.
 */
import {
  authCredentialsSchema,
  cloudConsentBodySchema,
  passwordChangeSchema,
  profileUpdateSchema,
  refreshTokenBodySchema,
  registerCredentialsSchema,
  resendVerificationSchema,
  termsConsentBodySchema,
  verifyEmailCodeSchema,
} from '@kelo/validation'
import { bodyOf, type Handler, Refusal, reply } from '../http.ts'
import { type Accounts, meOf } from './accounts.ts'
import type { Sessions } from './sessions.ts'

const RESENDS_PER_MINUTE = 3

export function sessionRoutes(accounts: Accounts, sessions: Sessions) {
  return {
    'POST /auth/register'(request) {
      const { email, password } = bodyOf(request, registerCredentialsSchema)
      if (accounts.find(email)) throw new Refusal(409, 'email_taken')
      // The spread in `add` lets this false override its default of a verified account.
      const account = accounts.add({ email, password, emailVerified: false })
      accounts.mailCode(account)
      return reply(201, sessions.open(account))
    },

    'POST /auth/login'(request) {
      const { email, password } = bodyOf(request, authCredentialsSchema)
      const account = accounts.find(email)
      // An unknown address gives undefined here, which differs from the password, so both cases
      // get the same 401.
      if (account?.password !== password) throw new Refusal(401, 'invalid_credentials')
      return reply(200, sessions.open(account))
    },

    'POST /auth/refresh'(request) {
      return reply(200, sessions.rotate(bodyOf(request, refreshTokenBodySchema).refreshToken))
    },

    'POST /auth/logout'(request) {
      sessions.revoke(bodyOf(request, refreshTokenBodySchema).refreshToken)
      return reply(204)
    },
  } satisfies Record<string, Handler>
}

export function accountRoutes(accounts: Accounts, sessions: Sessions) {
  const { authenticate } = sessions
  const resends: { email: string; at: number }[] = []

  return {
    'GET /me': (request) => reply(200, meOf(authenticate(request))),

    'PATCH /me/profile'(request) {
      const account = authenticate(request)
      account.name = bodyOf(request, profileUpdateSchema).name
      return reply(200, meOf(account))
    },

    'POST /auth/password/change'(request) {
      const account = authenticate(request)
      const { oldPassword, newPassword } = bodyOf(request, passwordChangeSchema)
      if (oldPassword !== account.password) throw new Refusal(400, 'invalid_password')
      account.password = newPassword
      return reply(204)
    },

    'DELETE /auth/account'(request) {
      const account = authenticate(request)
      // The sessions are revoked while the account is still at hand, then its address becomes free
      // to register again.
      sessions.control.revokeSessions(account)
      accounts.remove(account)
      return reply(204)
    },

    'POST /auth/email/resend'(request) {
      const { email } = bodyOf(request, resendVerificationSchema)
      // A sliding window: after resends at 0, 10 and 20 s, one at 59 s is refused, but at 60 s the
      // first no longer counts.
      const recent = resends.filter((sent) => sent.email === email && Date.now() - sent.at < 60_000)
      if (recent.length >= RESENDS_PER_MINUTE) throw new Refusal(429, 'too_many_requests')
      // Recorded before the lookup, so unknown addresses reach the limit too; a refused attempt is
      // not recorded and does not prolong the wait.
      resends.push({ email, at: Date.now() })

      // The answer does not give away whether the address is known.
      const account = accounts.find(email)
      if (account && !account.emailVerified) accounts.mailCode(account)
      return reply(204)
    },

    'POST /auth/email/verify-code'(request) {
      const account = authenticate(request)
      const { code } = bodyOf(request, verifyEmailCodeSchema)
      if (code !== account.mailedCode) throw new Refusal(400, 'verification_code_invalid')
      account.emailVerified = true
      return reply(204)
    },

    'POST /consent'(request) {
      const account = authenticate(request)
      // Called only for its check; the parsed value is not kept.
      bodyOf(request, cloudConsentBodySchema)
      account.hasCloudConsent = true
      return reply(204)
    },

    'POST /consent/pdn/reaccept'(request) {
      const account = authenticate(request)
      bodyOf(request, termsConsentBodySchema)
      // Both 'outdated' and 'current' pass, so accepting twice is harmless.
      if (account.pdnConsent === 'none') throw new Refusal(409, 'no_prior_pdn_consent')
      account.pdnConsent = 'current'
      return reply(204)
    },
  } satisfies Record<string, Handler>
}
