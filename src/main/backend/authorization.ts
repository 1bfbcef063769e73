import { HttpError, SessionExpiredError } from './errors.ts'
import { createRefresh, type RefreshDeps, type RefreshOptions } from './refresh.ts'
import { assertEpoch } from './session.ts'
import { discard, type Method, parse } from './transport.ts'

interface RenewalOptions extends RefreshOptions {
  /** Ends a refused session without calling `onLoggedOut`. */
  silent?: boolean
}

type AuthedOptions = Partial<RenewalOptions> & { body?: unknown; signal?: AbortSignal | undefined }

export interface Authorization {
  /** Sends with the access token; after a 401, refreshes it once and sends again. */
  sendAuthorized(
    send: (token: string | null) => Promise<Response>,
    options: RenewalOptions,
  ): Promise<Response>
  /** A JSON request of the signed-in account. An answer that outlives its epoch is dropped. */
  authed(method: Method, path: string, options?: AuthedOptions): Promise<unknown>
}

interface AuthorizationDeps extends RefreshDeps {
  onLoggedOut: () => void
}

export function createAuthorization(deps: AuthorizationDeps): Authorization {
  const { transport, session, onLoggedOut } = deps
  const refresh = createRefresh(deps)

  /** Only a refusal of the refresh token itself ends a session; a bad network never does. */
  async function refreshOrEndSession(options: RenewalOptions): Promise<void> {
    try {
      await refresh(options)
    } catch (error) {
      if (!(error instanceof HttpError && error.status === 401)) throw error
      assertEpoch(options.epoch)
      session.end()
      if (!options.silent) onLoggedOut()
      throw new SessionExpiredError()
    }
  }

  const sendAuthorized: Authorization['sendAuthorized'] = async (send, options) => {
    function attempt(): Promise<Response> {
      assertEpoch(options.epoch)
      return send(session.accessToken())
    }

    const hasSameTokens = session.watchTokens()
    let response = await attempt()
    if (response.status === 401 && !hasSameTokens()) {
      // Another request's refresh finished while this refusal was on its way.
      discard(response)
      response = await attempt()
    }
    if (response.status !== 401) return response

    discard(response)
    await refreshOrEndSession(options)
    return attempt()
  }

  return {
    sendAuthorized,

    async authed(method, path, options = {}) {
      const { body, signal, epoch = session.epoch() } = options
      const response = await sendAuthorized(
        (token) => transport.rawFetch(method, path, { body, token, signal }),
        { ...options, epoch },
      )
      const answer = await parse(response)
      assertEpoch(epoch)
      return answer
    },
  }
}
