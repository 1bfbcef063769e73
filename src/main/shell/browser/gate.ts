import { randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

export const LOOPBACK = '127.0.0.1'

/** Decides who may talk to the host: only a browser that was given this launch's token. */
export function createGate(port: number) {
  const token = randomBytes(32).toString('base64url')
  const host = `${LOOPBACK}:${port}`
  const origin = `http://${host}`
  // A browser shares cookies between the ports of one address, so each profile names its own.
  const cookieName = `kelo-${port}`

  function isToken(text: string | null | undefined): boolean {
    const given = Buffer.from(text ?? '')
    return given.length === token.length && timingSafeEqual(given, Buffer.from(token))
  }

  function hasCookie({ headers }: IncomingMessage): boolean {
    const cookies = (headers.cookie ?? '').split(';').map((pair) => pair.trim().split('='))
    return cookies.some(([name, value]) => name === cookieName && isToken(value))
  }

  /** Another local port counts as the same site, so its pages send the cookie too. */
  function isFromElsewhere({ headers }: IncomingMessage): boolean {
    const site = headers['sec-fetch-site'] ?? 'none'
    return (headers.origin ?? origin) !== origin || (site !== 'same-origin' && site !== 'none')
  }

  // A foreign name that resolves to loopback would otherwise reach us as its own origin.
  const isForUs = (request: IncomingMessage) => request.headers.host === host
  const admits = (request: IncomingMessage) =>
    isForUs(request) && hasCookie(request) && !isFromElsewhere(request)

  return {
    origin,
    entryUrl: `${origin}/?token=${token}`,
    admits,
    admitsSocket: (request: IncomingMessage) =>
      admits(request) && request.headers.origin === origin,

    /** The cookie to set when this request brings the token. */
    tradeToken(request: IncomingMessage): string | undefined {
      const given = URL.parse(request.url ?? '', origin)?.searchParams.get('token')
      if (!isForUs(request) || !isToken(given)) return undefined
      return `${cookieName}=${token}; HttpOnly; SameSite=Strict; Path=/`
    },
  }
}
