/*
 * Sends a request and follows its redirects by hand, so that each address is validated before
 * anything goes out to it. The first address is checked before the clock starts. After that a loop
 * of exchanges runs under one shared time limit, with the same method and headers on each hop. A
 * failure inside the loop passes through `classify`, which reduces it to a bare reason.
 */
import type { Network } from '../../shell/shell.ts'
import { validateTarget } from './addressPolicy.ts'
import { createExchange, createTimeLimit, type SafeResponse } from './exchange.ts'
import { classify, SafeHttpError } from './safeHttpError.ts'

const TOTAL_TIMEOUT_MS = 30_000
const MAX_REDIRECTS = 3
const REDIRECT_STATUSES = new Set([301, 302, 303, 307, 308])
/**
 * Headers of the caller with these names are dropped in any letter case, so they cannot clash with
 * the ones set here.
 */
const OWN_HEADERS = /^(authorization|accept-encoding)$/i

export interface Credentials {
  username: string
  password: string
}

export interface SafeRequest {
  method?: string
  headers?: Record<string, string>
  body?: string
  /** Only a request that cannot leave the origin it started at can carry credentials. */
  redirect: { mode: 'any-https' } | { mode: 'same-origin'; credentials?: Credentials }
}

export interface Http {
  /** Resolves with the final answer whatever its status, and rejects with a `SafeHttpError` only. */
  request(url: string, request: SafeRequest): Promise<SafeResponse>
}

/** The client for addresses that users type: public HTTPS only, bounded in time, size and hops. */
export function createSafeHttp(network: Network): Http {
  const exchange = createExchange(network)

  async function follow(first: URL, request: SafeRequest, outOfTime: Promise<never>) {
    const method = (request.method ?? 'GET').toUpperCase()
    const headers = headersOf(request)
    let url = first
    let body = request.body

    for (let redirects = 0; ; redirects += 1) {
      const answer = await exchange({ url, method, headers, body }, outOfTime)
      const { location } = answer.headers
      // A redirect status without a `Location` leads nowhere, so it counts as the final answer.
      if (!REDIRECT_STATUSES.has(answer.status) || !location) return answer

      const asksForGet = answer.status === 303
      // The count is 0 at the first answer, so three redirects are followed and the fourth is
      // refused, after four exchanges at most. A 303 asks for a GET, and a request with another
      // method is refused rather than changed into one.
      if (redirects === MAX_REDIRECTS || (asksForGet && method !== 'GET')) {
        throw new SafeHttpError('redirect_blocked')
      }
      url = redirectTarget(url, location, request)
      if (asksForGet) body = undefined
    }
  }

  return {
    async request(address, request) {
      const target = validateTarget(address, { allowWebcal: request.redirect.mode === 'any-https' })
      if (!target.ok) throw new SafeHttpError(target.reason)

      const total = createTimeLimit()
      total.start(TOTAL_TIMEOUT_MS)
      try {
        // Without `await`, the `finally` would stop the clock while the request is still running,
        // and the `catch` would miss its failures.
        return await follow(target.url, request, total.expired)
      } catch (error) {
        throw classify(error)
      } finally {
        total.stop()
      }
    },
  }
}

function headersOf({ headers = {}, redirect }: SafeRequest): Record<string, string> {
  const passedOn = Object.entries(headers).filter(([name]) => !OWN_HEADERS.test(name))
  const credentials = redirect.mode === 'same-origin' ? redirect.credentials : undefined
  return {
    ...Object.fromEntries(passedOn),
    'Accept-Encoding': 'gzip',
    ...(credentials && { Authorization: basicAuthorization(credentials) }),
  }
}

function basicAuthorization({ username, password }: Credentials): string {
  return `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
}

function redirectTarget(from: URL, location: string, { redirect }: SafeRequest): URL {
  // A relative location is resolved against the address of the current hop, not the first one.
  const to = URL.parse(location, from.href)
  if (!to || (redirect.mode === 'same-origin' && to.origin !== from.origin)) {
    throw new SafeHttpError('redirect_blocked')
  }
  // A `webcal:` address can be a starting point, but not the target of a redirect.
  const target = validateTarget(to.href, { allowWebcal: false })
  if (target.ok) return target.url
  throw new SafeHttpError(target.reason === 'blocked' ? 'blocked' : 'redirect_blocked')
}
