import { once } from 'node:events'
import type { MeResponse } from '@kelo/shared-types'
import { meSchema } from './answers.ts'
import type { Authorization } from './authorization.ts'
import { KeychainUnavailableError } from './errors.ts'
import type { RefreshOptions } from './refresh.ts'
import type { Session } from './session.ts'
import type { TokenStore } from './tokenStore.ts'
import { checked } from './transport.ts'

/** Null: nobody is signed in, or the service did not confirm it. */
export type RestoreOutcome = MeResponse | null | 'unavailable' | 'timeout'

interface RestoreDeps {
  session: Session
  tokenStore: Pick<TokenStore, 'load'>
  authorization: Authorization
}

/** The session check. It never rejects, and a dead session that it finds is no sign-out event. */
export async function restoreSession(
  { session, tokenStore, authorization }: RestoreDeps,
  timeoutMs?: number,
): Promise<RestoreOutcome> {
  const epoch = session.epoch()
  let preset: RefreshOptions['preset']

  if (session.accessToken() === null) {
    const isLatest = session.watchTokens()
    const stored = await tokenStore.load()
    if (!epoch() || stored.status === 'empty') return null
    if (stored.status === 'unavailable') return 'unavailable'
    preset = { token: stored.token, isLatest }
  }

  const signal = timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs)
  const outcome = authorization
    .authed('GET', '/me', { silent: true, epoch, preset, signal })
    .then((answer) => checked(meSchema, answer))
    .catch(outcomeOfFailure)
  if (!signal) return outcome

  // The signal reaches neither a refresh nor a read of the token file.
  return Promise.race([outcome, once(signal, 'abort').then(() => 'timeout' as const)])
}

function outcomeOfFailure(error: unknown): RestoreOutcome {
  if (error instanceof KeychainUnavailableError) return 'unavailable'
  return error instanceof Error && error.name === 'TimeoutError' ? 'timeout' : null
}
