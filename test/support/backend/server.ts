import { once } from 'node:events'
import http from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { createListeners } from '../../../src/shared/listeners.ts'
import { createFaults } from './faults.ts'
import { type BackendRequest, type Handler, Refusal, type Reply, reply } from './http.ts'

export interface RecordedRequest<Route = string> extends BackendRequest {
  /** Undefined for a request that no route serves. */
  route: Route | undefined
  /** Resolves when either side has closed the connection. */
  closed: Promise<void>
}

/** Serves routes named like "PATCH /templates/:id" on loopback, recording every request. */
export async function startServer<Route extends string>(
  handlers: Record<Route, Handler>,
  port: number,
) {
  // `Object.keys` forgets the type of the keys.
  const routes = Object.keys(handlers) as Route[]
  const faults = createFaults<Route>()
  const recorded: RecordedRequest<Route>[] = []
  const arrivals = createListeners()
  let isOnline = true

  async function answer(incoming: http.IncomingMessage, response: http.ServerResponse) {
    const closed = new Promise<void>((resolve) => response.once('close', resolve))
    const request = { ...(await readRequest(incoming, routes)), closed }
    const { route } = request
    const answered = route
      ? faults.apply(route, () => serve(handlers[route], request))
      : reply(404, { code: 'not_found' })
    recorded.push(request)
    arrivals.emit()
    await writeReply(response, await answered, closed)
  }

  const server = http.createServer((incoming, response) => {
    if (!isOnline) return breakConnection(response)
    answer(incoming, response).catch(() => breakConnection(response))
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')

  /** Every request so far, or those of one route, oldest first. */
  const requests = (route?: Route) =>
    recorded.filter((request) => route === undefined || request.route === route)

  return {
    // Only a server on a pipe has a text for its address.
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    ...faults.control,
    routes,
    requests,

    /** The `count`th request of a route, as soon as it has arrived. */
    waitForRequest(route: Route, count = 1): Promise<RecordedRequest<Route>> {
      return new Promise((resolve) => {
        const stop = arrivals.add(check)
        function check() {
          const request = requests(route)[count - 1]
          if (!request) return
          stop()
          resolve(request)
        }
        check()
      })
    },

    /** Breaks every connection, open or new. The port stays taken, so nobody else can get it. */
    goOffline(): void {
      isOnline = false
      server.closeAllConnections()
    },

    goOnline(): void {
      isOnline = true
    },

    close(): Promise<void> {
      return new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      })
    },
  }
}

async function readRequest<Route extends string>(incoming: http.IncomingMessage, routes: Route[]) {
  const { method, url = '', headers } = incoming
  const target = `${method} ${url.split('?')[0]}`
  const withId = target.replace(/[^/]+$/, ':id')
  const route = routes.find((candidate) => candidate === target || candidate === withId)
  return {
    route,
    url,
    id: route === withId ? decodeURIComponent(target.slice(target.lastIndexOf('/') + 1)) : '',
    headers,
    token: headers.authorization?.match(/^Bearer (.+)$/)?.[1],
    body: jsonOrText(await text(incoming)),
  }
}

function jsonOrText(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch {
    // The route's schema refuses it, and the test can still read what was sent.
    return body || undefined
  }
}

function serve(handler: Handler, request: BackendRequest): Reply {
  try {
    return handler(request)
  } catch (error) {
    if (error instanceof Refusal) return error.reply
    console.error('Kelo: the stand-in backend failed', error)
    return reply(500)
  }
}

async function writeReply(response: http.ServerResponse, answer: Reply, closed: Promise<void>) {
  // One connection for each request, so that breaking one can never hit the next.
  response.writeHead(answer.status, { ...answer.headers, connection: 'close' }).flushHeaders()
  for await (const chunk of answer.body) {
    if (response.destroyed) return
    await Promise.race([new Promise((resolve) => response.write(chunk, resolve)), closed])
    // Lets a client in this process read the chunk before the next one joins it.
    await nextTurn()
  }
  response.end()
}

function breakConnection(response: http.ServerResponse): void {
  // A reset may make the client's system drop bytes that were already delivered.
  if (response.headersSent) response.destroy()
  else response.socket?.resetAndDestroy()
}
