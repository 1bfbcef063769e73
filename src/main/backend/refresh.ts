import type { IsCurrent } from '../../shared/generation.ts'
import { type AuthTokens, parseTokens } from './authTokens.ts'
import {
  ACCOUNT_CHANGED_MESSAGE,
  HttpError,
  KeychainUnavailableError,
  TokenRefreshError,
} from './errors.ts'
import { assertEpoch, type Epoch, type Session } from './session.ts'
import type { LoadResult, TokenStore } from './tokenStore.ts'
import { discard, type Transport } from './transport.ts'

/**
 * Long, since the service may have spent the token already, and the answer holds the next one. A
 * connection that has died holds up all that waits for it.
 */
const REFRESH_TIMEOUT_MS = 30_000

export interface RefreshOptions {
  epoch: Epoch
  /** A refresh token that the caller has just read, which spares a second slow read. */
  preset?: { token: string; isLatest: IsCurrent }
}

export interface RefreshDeps {
  transport: Transport
  session: Session
  tokenStore: Pick<TokenStore, 'load'>
}

/**
 * Renews the session's tokens. The service rotates the refresh token and answers a second use by
 * revoking the whole session, so all callers of one epoch share the one request, and none of them
 * can cancel it.
 */
export function createRefresh({ transport, session, tokenStore }: RefreshDeps) {
  let pendingRefresh: { epoch: Epoch; done: Promise<void> } | null = null

  /** A read can be slow, and what it finds after a change of account belongs to the new one. */
  async function load(epoch: Epoch): Promise<LoadResult> {
    const stored = await tokenStore.load()
    assertEpoch(epoch)
    return stored
  }

  async function present(refreshToken: string): Promise<AuthTokens> {
    const body = { refreshToken }
    const signal = AbortSignal.timeout(REFRESH_TIMEOUT_MS)
    const response = await transport.rawFetch('POST', '/auth/refresh', { body, signal })
    if (response.ok) return parseTokens(response)
    discard(response)
    throw new TokenRefreshError(response.status)
  }

  async function presentStored({ epoch }: RefreshOptions): Promise<AuthTokens> {
    const stored = await load(epoch)
    if (stored.status === 'unavailable') throw new KeychainUnavailableError()
    if (stored.status === 'empty') throw new HttpError(401, 'no refresh token')
    return present(stored.token)
  }

  async function presentPreset(token: string, { epoch }: RefreshOptions) {
    try {
      return await present(token)
    } catch (error) {
      if (!(error instanceof HttpError)) throw error
      // The file may have been given a newer token since the caller read it.
      const stored = await load(epoch)
      if (stored.status !== 'ok' || stored.token === token) throw error
      return present(stored.token)
    }
  }

  async function doRefresh(options: RefreshOptions): Promise<void> {
    const { preset, epoch } = options
    const tokens = await (preset?.isLatest()
      ? presentPreset(preset.token, options)
      : presentStored(options))
    if (epoch()) return session.renew(tokens)

    console.warn('Kelo: dropped a token refresh that an account change overtook')
    revoke(transport, tokens).catch((error) => {
      console.error('Kelo: revoking a stale refresh failed', error)
    })
    throw new Error(ACCOUNT_CHANGED_MESSAGE)
  }

  return function refresh(options: RefreshOptions): Promise<void> {
    assertEpoch(options.epoch)
    if (pendingRefresh?.epoch()) return pendingRefresh.done

    const done = doRefresh(options).finally(() => {
      if (pendingRefresh?.done === done) pendingRefresh = null
    })
    pendingRefresh = { epoch: options.epoch, done }
    return done
  }
}

/** Ends a session on the service. Only a transport failure rejects. */
export async function revoke(
  transport: Transport,
  { token, refreshToken }: { token: string | null; refreshToken: string },
): Promise<void> {
  discard(await transport.rawFetch('POST', '/auth/logout', { body: { refreshToken }, token }))
}
