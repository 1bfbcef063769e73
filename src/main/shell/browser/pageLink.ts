/*
 * Carries messages between the main process and the open tabs. Each socket becomes a `Page` that
 * stays in `pages` until it closes, and `receive` dispatches what it sends. Requests are answered
 * under their own id, while prompts run the other way and wait in the page's pending calls until
 * an answer with their id arrives. A message can also come as a parcel: its bytes are stored by
 * `keepParcel` first, then named on the socket.
 */
import type { Readable } from 'node:stream'
import type { WebSocket } from 'ws'
import {
  createPendingCalls,
  type HostMessage,
  type PageMessage,
  type PagePrompts,
} from '../../../shared/browserHost/protocol.ts'
import { decodeFrame, encodeFrame } from '../../../shared/browserHost/wire.ts'
import type { OpenPage, Requests, Sender } from '../shell.ts'

interface PageLinkDeps {
  /** Who an admitted socket speaks for. */
  sender(): Sender
  onConnected(): void
  onLoaded(): void
}

interface Page extends OpenPage {
  post(message: HostMessage): void
  prompts: ReturnType<typeof createPendingCalls>
}

type Handler = (sender: Sender, payload: unknown) => unknown

/** Requests, pushes and prompts over the sockets of the open tabs. */
export function createPageLink({ sender, onConnected, onLoaded }: PageLinkDeps) {
  // One handler for each channel; registering again replaces the earlier one.
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Parameters<Requests['listen']>[1]>()
  const parcels = new Map<string, Uint8Array>()
  /** The tab that asked for something last comes last; it is the one that the user is looking at. */
  const pages = new Set<Page>()

  async function answer(page: Page, id: number, channel: string, payload: unknown) {
    try {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      // Awaited inside the `try`, so a handler that rejects is answered like one that throws, and
      // the page's call does not hang.
      page.post({ kind: 'answer', id, outcome: { value: await handler(sender(), payload) } })
    } catch (failure) {
      // A `TypeError('bad id')` on channel `notes` reaches the page as "Error invoking remote
      // method 'notes': TypeError: bad id".
      const reason = failure instanceof Error ? `${failure.name}: ${failure.message}` : failure
      console.error(`Error occurred in handler for '${channel}':`, failure)
      const error = `Error invoking remote method '${channel}': ${reason}`
      page.post({ kind: 'answer', id, outcome: { error } })
    }
  }

  function receive(page: Page, message: PageMessage): unknown {
    switch (message.kind) {
      case 'request':
        // A set keeps insertion order, so this moves the page to the end: with A and B open, a
        // request from A gives B, A, and the next prompt goes to A. A page that has already closed
        // is not put back.
        if (pages.delete(page)) pages.add(page)
        return answer(page, message.id, message.channel, message.payload)
      case 'send':
        // A send gets no answer, and one without a listener is dropped.
        return listeners.get(message.channel)?.(sender(), message.payload, page)
      case 'answer':
        return page.prompts.settle(message.id, message.outcome)
      case 'parcel':
        return receiveParcel(page, message.name)
      case 'loaded':
        return onLoaded()
    }
  }

  function receiveParcel(page: Page, name: string): unknown {
    const frame = parcels.get(name)
    // Removed before use, so a parcel is handled once; an unknown name is ignored.
    parcels.delete(name)
    return frame && receive(page, decodeFrame(frame) as PageMessage)
  }

  function accept(socket: WebSocket): void {
    const page: Page = {
      isOpen: () => pages.has(page),
      post: (message) => socket.send(encodeFrame(message)),
      prompts: createPendingCalls(),
    }
    pages.add(page)
    socket.on('message', (frame: Buffer) => {
      try {
        // Our own bridge wrote the envelope; the channels check what is inside.
        receive(page, decodeFrame(frame) as PageMessage)
      } catch (error) {
        console.error('Kelo: a message of the page failed', error)
      }
    })
    socket.on('error', (error) => console.warn("Kelo: the page's socket failed", error))
    socket.on('close', () => {
      pages.delete(page)
      // Callers still waiting for this tab's answer would otherwise wait forever.
      page.prompts.failAll('Kelo: the page has gone')
    })
    // Comes after the page was added, so whoever is told can already push to it or prompt it.
    onConnected()
  }

  function prompt<Name extends keyof PagePrompts>(name: Name) {
    return ((argument: unknown) => {
      // Looked up at each call, since the last tab changes with requests and closings.
      const page = [...pages].at(-1)
      if (!page) return Promise.reject(new Error('Kelo: no page is open'))
      return page.prompts.start((id) => page.post({ kind: 'prompt', id, name, argument }))
      // The bridge implements `PagePrompts`, so the answer has the type of that name.
    }) as PagePrompts[Name]
  }

  const requests: Requests = {
    handle: (channel, handler) => handlers.set(channel, handler),
    listen: (channel, listener) => listeners.set(channel, listener),
  }

  const prompts: PagePrompts = {
    pickFile: prompt('pickFile'),
    download: prompt('download'),
    confirm: prompt('confirm'),
    copy: prompt('copy'),
    call: prompt('call'),
    unload: prompt('unload'),
  }

  return {
    accept,
    async keepParcel(name: string, body: Readable): Promise<Response> {
      parcels.set(name, Buffer.concat(await body.toArray()))
      return new Response(null, { status: 204 })
    },
    requests,
    prompts,
    hasPage: () => pages.size > 0,
    push(channel: string, payload: unknown): void {
      // Goes to every open tab, unlike a prompt; with none open it is lost.
      for (const page of pages) page.post({ kind: 'push', channel, payload })
    },
  }
}
