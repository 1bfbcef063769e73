/*
 * Keeps one map for each kind of traffic. `requests` fills the maps of handlers and listeners,
 * which `transport` reads, while `push` goes the other way, to what `onPush` registered. A channel
 * holds one receiver, and a later registration replaces it.
 */
import type { BridgeTransport } from '../../../bridge/transport.ts'
import type { Requests, Sender } from '../../../src/main/shell/shell.ts'
import type { PushFn } from '../../../src/shared/channels/index.ts'
import { errorMessage } from '../../../src/shared/errors.ts'

type Receiver = (sender: Sender, payload: unknown) => unknown

/**
 * Both ends of the line between a page and the main process, in one process. As in Electron,
 * values cross as copies and a failure as its message alone.
 */
export function createMemoryLine(origin: string | null, launchArguments: string[] = []) {
  const handlers = new Map<string, Receiver>()
  const listeners = new Map<string, Receiver>()
  const pushListeners = new Map<string, (payload: unknown) => void>()

  const requests: Requests = {
    handle: (channel, handler) => void handlers.set(channel, handler),
    listen: (channel, listener) => void listeners.set(channel, listener),
  }

  // A push that nobody listens for is dropped.
  const push: PushFn = (channel, ...[payload]) =>
    pushListeners.get(channel)?.(structuredClone(payload))

  const transport: BridgeTransport = {
    platform: 'linux',
    launchArguments,
    async request(channel, payload) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      try {
        // The `await` has to stay inside the `try`, or a handler's rejection would pass by the
        // `catch` with its class and extra fields intact.
        return structuredClone(await handler({ origin }, structuredClone(payload)))
      } catch (error) {
        throw new Error(errorMessage(error))
      }
    },
    // Unlike a request, a message without a listener is dropped silently.
    send: (channel, payload) => listeners.get(channel)?.({ origin }, structuredClone(payload)),
    onPush: (channel, listener) => void pushListeners.set(channel, listener),
    pathForFile: (file) => `/dropped/${file.name}`,
  }

  return { requests, push, transport, requestChannels: () => [...handlers.keys()] }
}
