import { randomBytes } from 'node:crypto'
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import https from 'node:https'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { listenOnLoopback } from '../listen.ts'
import { testTls } from '../tls.ts'
import { icsText } from './events.ts'

const HOST = 'feeds.example.com'

interface SeenRequest {
  method?: string
  url?: string
  headers: IncomingHttpHeaders
  body: string
}

export type Answerer = (response: ServerResponse) => unknown
export type FeedServer = Awaited<ReturnType<typeof startFeedServer>>

/** An HTTPS server for feeds and for hostile answers, reached through `testNetwork`. */
export async function startFeedServer() {
  const { key, cert } = testTls()
  const answerers = new Map<string | undefined, Answerer>()
  const requests: SeenRequest[] = []

  const server = https.createServer({ key, cert }, async (request, response) => {
    const { method, url, headers } = request
    requests.push({ method, url, headers, body: await text(request).catch(() => '') })
    const answer = answerers.get(url)
    if (answer) answer(response)
    else response.writeHead(404).end()
  })
  const port = await listenOnLoopback(server)

  /** A new secret address on any example host, answered as the test likes. */
  function serve(answer: Answerer, host = HOST, folder = ''): string {
    const secretPath = `${folder}/${randomBytes(12).toString('hex')}.ics`
    answerers.set(secretPath, answer)
    return `https://${host}:${port}${secretPath}`
  }

  /** Some servers put the owner's mail address into the link. */
  function addFeed(firstEvents: string[] = [], owner?: string) {
    let events = firstEvents
    let failure: number | undefined
    let released: Promise<unknown> | undefined
    const url = serve(
      async (response) => {
        await released
        response.writeHead(failure ?? 200).end(failure ? '' : icsText(events))
      },
      HOST,
      owner && `/${encodeURIComponent(owner)}`,
    )

    return {
      url,
      host: HOST,
      /** The secret part of the link. */
      token: path.basename(url, '.ics'),
      request: { transport: 'ics' as const, url },
      async setEvents(next: string[]) {
        events = next
      },
      /** Answers with this status from now on; without one, with the events again. */
      failWith(status?: number) {
        failure = status
      },
      /** Keeps every answer back until the returned function is called. */
      hold(): () => void {
        const { promise, resolve } = Promise.withResolvers<void>()
        released = promise
        return resolve
      },
    }
  }

  return {
    serve,
    addFeed,
    requests,
    async close(): Promise<void> {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}
