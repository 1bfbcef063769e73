import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import https from 'node:https'
import type { Socket } from 'node:net'
import { TLSSocket } from 'node:tls'
import type { Network } from '../../shell/shell.ts'
import { withoutBrackets } from './blockedAddresses.ts'
import { guardedLookup } from './guardedLookup.ts'
import { readBody } from './responseBody.ts'
import { SafeHttpError } from './safeHttpError.ts'

const CONNECT_TIMEOUT_MS = 10_000
const IDLE_TIMEOUT_MS = 15_000
const MAX_CONNECTIONS_PER_SERVER = 4

interface Outgoing {
  url: URL
  method: string
  headers: Record<string, string>
  body?: string
}

export interface SafeResponse {
  status: number
  headers: IncomingHttpHeaders
  body: string
  /** As secret as the address that was asked for. */
  url: string
}

/** A time limit that can be set again and again. `expired` rejects when one runs out. */
export function createTimeLimit() {
  const { promise, reject } = Promise.withResolvers<never>()
  let timer: NodeJS.Timeout | undefined
  const stop = () => clearTimeout(timer)

  function start(ms: number): void {
    stop()
    timer = setTimeout(() => reject(new SafeHttpError('timeout')), ms)
  }
  return { expired: promise, start, stop }
}

/** One request and its whole answer, with no redirect followed. `outOfTime` ends it from outside. */
export function createExchange(network: Network) {
  const connection: https.RequestOptions = {
    protocol: 'https:',
    // An idle connection would serve a later request without its name being judged again.
    agent: new https.Agent({ keepAlive: false, maxSockets: MAX_CONNECTIONS_PER_SERVER }),
    lookup: guardedLookup(network.lookup),
    minVersion: 'TLSv1.2',
    // Said outright, since Node's default can be switched off through the environment.
    rejectUnauthorized: true,
  }

  return async function exchange(
    outgoing: Outgoing,
    outOfTime: Promise<never>,
  ): Promise<SafeResponse> {
    const { url, method, headers, body } = outgoing
    const target = {
      host: withoutBrackets(url.hostname),
      port: Number(url.port || 443),
      path: url.pathname + url.search,
    }
    const responded = Promise.withResolvers<IncomingMessage>()
    const request = network.request(
      { ...connection, ...target, method, headers },
      responded.resolve,
    )
    const failed = new Promise<never>((_, reject) => request.on('error', reject))
    const silence = createTimeLimit()
    const guarded = <T>(step: Promise<T>) =>
      Promise.race([step, failed, silence.expired, outOfTime])

    try {
      silence.start(CONNECT_TIMEOUT_MS)
      request.once('socket', (socket) => whenSecure(socket, silence.stop))
      request.end(body)
      const response = await guarded(responded.promise)

      const onChunk = () => silence.start(IDLE_TIMEOUT_MS)
      onChunk()
      const text = await guarded(readBody(response, onChunk))
      const { statusCode: status = 0 } = response
      return { status, headers: response.headers, body: text, url: url.href }
    } finally {
      silence.stop()
      // A refusal counts without its body, which may go on and hold the connection.
      request.destroy()
    }
  }
}

function whenSecure(socket: Socket, listener: () => void): void {
  // A request that waited in the pool may be handed the connection of one that has finished.
  if (socket instanceof TLSSocket && socket.authorized) listener()
  else socket.once('secureConnect', listener)
}
