/*
 * Logs in to the main process as a page would, by fetching its address for a cookie, then opens
 * the socket with that cookie and builds the bridge objects on top. A request is sent under an id
 * from the pending calls and settles when an answer with that id arrives. A closed socket fails
 * the calls still waiting.
 */
import { once } from 'node:events'
import { WebSocket } from 'ws'
import { createBridgeObjects } from '../../../bridge/objects.ts'
import {
  createPendingCalls,
  HOST_PATHS,
  type HostMessage,
  type PageMessage,
} from '../../../src/shared/browserHost/protocol.ts'
import { decodeFrame, encodeFrame } from '../../../src/shared/browserHost/wire.ts'
import type { Installation, LaunchOptions } from './kelo.ts'

/**
 * Both the calls in flight at the close and those tried afterwards fail with this text.
 */
export const SOCKET_CLOSED = 'the socket has closed'

/** Starts the main process, and speaks to it over the page's socket without a browser. */
export async function launchWithoutPage(kelo: Installation, options?: LaunchOptions) {
  const main = kelo.start(options)
  const url = await main.address
  if (url === null) throw new Error(`Kelo did not start:\n${main.log()}`)

  const { origin } = new URL(url)
  // A followed redirect would show only the last response's headers, and the cookie set by the
  // first would be lost. Of "a=1; Path=/" just "a=1" is sent back.
  const entry = await fetch(url, { redirect: 'manual' })
  const headers = { origin, cookie: entry.headers.get('set-cookie')?.split(';')[0] ?? '' }
  const socket = new WebSocket(origin + HOST_PATHS.socket, { headers })
  const calls = createPendingCalls()
  socket.on('message', (frame: Buffer) => {
    const message = decodeFrame(frame) as HostMessage
    if (message.kind === 'answer') calls.settle(message.id, message.outcome)
  })
  socket.on('close', () => calls.failAll(SOCKET_CLOSED))
  // Rejects if an error comes before the opening, so a refused connection fails the launch.
  await once(socket, 'open')
  // A killed process resets the connection, and the close that follows tells the callers.
  socket.on('error', () => {})

  function post(message: PageMessage): void {
    if (socket.readyState !== WebSocket.OPEN) throw new Error(SOCKET_CLOSED)
    socket.send(encodeFrame(message))
  }

  const transport = {
    request: (channel: string, payload: unknown) =>
      calls.start((id) => post({ kind: 'request', id, channel, payload })),
    send: (channel: string, payload: unknown) => post({ kind: 'send', channel, payload }),
  }

  return {
    ...main,
    ...transport,
    get: (path: string) => fetch(origin + path, { headers }),
    bridge: createBridgeObjects({
      ...transport,
      platform: options?.platform ?? 'darwin',
      launchArguments: [],
      onPush() {},
      // There is no real file behind the object, so a test puts the path it means in `name`.
      pathForFile: ({ name }) => name,
    }),
  }
}

export type PagelessKelo = Awaited<ReturnType<typeof launchWithoutPage>>
