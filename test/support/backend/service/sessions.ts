import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import { type BackendRequest, Refusal } from '../http.ts'
import type { Account } from './accounts.ts'

/** One sign-in with all the tokens that descend from it. Only its newest refresh token is good. */
interface Family {
  account: Account
  refreshToken: string
  isRevoked: boolean
}

export type Sessions = ReturnType<typeof createSessions>

export function createSessions() {
  const signingKey = randomBytes(32)
  const byAccessToken = new Map<string, Family>()
  const byRefreshToken = new Map<string, Family>()
  const issued: string[] = []

  function issuePair(family: Family) {
    const token = signJwt({ sub: family.account.id, jti: randomUUID() }, signingKey)
    const refreshToken = randomBytes(48).toString('base64url')
    family.refreshToken = refreshToken
    byAccessToken.set(token, family)
    byRefreshToken.set(refreshToken, family)
    issued.push(token, refreshToken)
    return { token, refreshToken }
  }

  function revoke(refreshToken: string): void {
    const family = byRefreshToken.get(refreshToken)
    if (family) family.isRevoked = true
  }

  function accountOf({ token = '' }: BackendRequest): Account | undefined {
    return byAccessToken.get(token)?.account
  }

  function liveFamilies(account: Account): Family[] {
    const families = [...new Set(byRefreshToken.values())]
    return families.filter((family) => family.account === account && !family.isRevoked)
  }

  return {
    /** Like any signed token, an access token names its account until it expires. */
    accountOf,
    revoke,
    open: (account: Account) => issuePair({ account, refreshToken: '', isRevoked: false }),

    rotate(refreshToken: string) {
      const family = byRefreshToken.get(refreshToken)
      if (family?.refreshToken === refreshToken && !family.isRevoked) return issuePair(family)
      // A second use means that someone else holds a copy.
      revoke(refreshToken)
      throw new Refusal(401, 'invalid_refresh_token')
    },

    authenticate(request: BackendRequest): Account {
      const account = accountOf(request)
      if (!account) throw new Refusal(401, 'unauthorized')
      return account
    },

    control: {
      /** The next request of every client is answered 401 and needs a refresh. */
      expireAccessTokens: () => byAccessToken.clear(),

      /** Signs an account out everywhere: its requests and its refreshes are refused. */
      revokeSessions(account: Account): void {
        for (const family of liveFamilies(account)) family.isRevoked = true
        for (const [token, family] of byAccessToken) {
          if (family.account === account) byAccessToken.delete(token)
        }
      },

      /** How many sign-ins of an account could still be refreshed. */
      sessionCount: (account: Account) => liveFamilies(account).length,

      /** Every access and refresh token so far, for searching files and logs. */
      issuedTokens: () => [...issued],
    },
  }
}

function signJwt(claims: object, key: Uint8Array): string {
  const signed = [{ alg: 'HS256', typ: 'JWT' }, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.')
  return `${signed}.${createHmac('sha256', key).update(signed).digest('base64url')}`
}
