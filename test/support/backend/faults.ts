import { setTimeout as delay } from 'node:timers/promises'
import { type Chunk, type Reply, reply } from './http.ts'

/** Stands between a request and its route. It breaks the connection by throwing. */
type Fault = (serve: () => Reply) => Reply | Promise<Reply>

const LATE_MS = 700

type ClearFault = () => void

interface HeldAnswer {
  /** Resolves once the service has acted on the request and only its answer is outstanding. */
  arrived: Promise<void>
  /** Sends the answer, or another in its place, and holds no more. */
  release(status?: number, body?: unknown): void
}

interface Delivery {
  /** Writes the body in pieces of this many bytes. */
  pieceBytes?: number
  /** Stops after this many bytes. */
  cutAt?: number
  crlf?: boolean
  /** Breaks the connection instead of ending the body. */
  reset?: boolean
}

export interface FaultPicker {
  /** Answers in the service's place. Text and bytes go as they are, any other body as JSON. */
  answer(status: number, body?: unknown, headers?: Record<string, string>): ClearFault
  hold(): HeldAnswer
  /** The service never sees the request, and no answer comes. */
  hang(): ClearFault
  /** The service never sees the request, and the connection is reset. */
  reset(): ClearFault
  /** The service's own answer, badly delivered. */
  deliver(delivery: Delivery): ClearFault
  /** The service's own status and headers, with a body that never ends. */
  endless(): ClearFault
}

/** The injected faults. Of several for one route, the one that was set first applies. */
export function createFaults<Route>() {
  const pending = new Set<{ route: Route; once: boolean; fault: Fault }>()
  /** The routes asked so far by a shaky service. */
  let shaky: Set<Route> | undefined
  let answers = 0

  function picker(route: Route, once: boolean): FaultPicker {
    return createPicker((fault) => {
      const entry = { route, once, fault }
      pending.add(entry)
      return () => void pending.delete(entry)
    })
  }

  return {
    control: {
      /** A fault for the next request of a route. */
      once: (route: Route) => picker(route, true),
      /** A fault for every request of a route, until it is cleared. */
      always: (route: Route) => picker(route, false),
      clearFaults: () => pending.clear(),
      /** From now on each route refuses its first request, and every second answer comes late. */
      beShaky() {
        shaky = new Set()
      },
    },

    async apply(route: Route, serve: () => Reply): Promise<Reply> {
      const entry = [...pending].find((candidate) => candidate.route === route)
      if (entry?.once) pending.delete(entry)
      if (entry) return entry.fault(serve)
      if (!shaky) return serve()
      if (!shaky.has(route)) {
        shaky.add(route)
        return reply(503)
      }
      const answer = serve()
      if (++answers % 2 === 0) await delay(LATE_MS)
      return answer
    },
  }
}

function createPicker(inject: (fault: Fault) => ClearFault): FaultPicker {
  return {
    answer: (status, body, headers) => inject(() => reply(status, body, headers)),
    hang: () => inject(() => new Promise(() => {})),
    reset: () => inject(() => Promise.reject(new Error('reset on purpose'))),
    deliver: (delivery) => inject((serve) => withBody(serve(), (body) => damage(body, delivery))),
    endless: () => inject((serve) => withBody(serve(), endlessBody)),

    hold() {
      const arrived = Promise.withResolvers<void>()
      const released = Promise.withResolvers<Reply | undefined>()
      const clear = inject(async (serve) => {
        const answer = serve()
        arrived.resolve()
        return (await released.promise) ?? answer
      })
      return {
        arrived: arrived.promise,
        release(status, body) {
          clear()
          released.resolve(status === undefined ? undefined : reply(status, body))
        },
      }
    },
  }
}

function withBody(answer: Reply, change: (body: Reply['body']) => Reply['body']): Reply {
  return { ...answer, body: change(answer.body) }
}

async function* damage(body: Reply['body'], delivery: Delivery): AsyncGenerator<Chunk> {
  const chunks = await Array.fromAsync(body, (chunk) => Buffer.from(chunk))
  const whole = Buffer.concat(chunks)
  const framed = delivery.crlf ? Buffer.from(whole.toString().replaceAll('\n', '\r\n')) : whole
  const bytes = framed.subarray(0, delivery.cutAt)

  const size = delivery.pieceBytes ?? bytes.length
  for (let start = 0; start < bytes.length; start += size) yield bytes.subarray(start, start + size)
  if (delivery.reset) throw new Error('reset on purpose')
}

function* endlessBody(): Generator<Chunk> {
  const chunk = new Uint8Array(64 * 1024)
  for (;;) yield chunk
}
