import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import { pipeline } from 'node:stream/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import { HOST_PATHS } from '../../../shared/browserHost/protocol.ts'
import { errorCode } from '../../../shared/errors.ts'
import { writeFileAtomicSync } from '../../util/atomicFile.ts'
import { createGate, LOOPBACK } from './gate.ts'
import { randomPort } from './profile.ts'

interface ServerDeps {
  /** Remembers the port, because the page's local storage belongs to its origin. */
  portFile: string
  answer(request: http.IncomingMessage): Promise<Response>
  onSocket(socket: WebSocket): void
}

async function listenOnProfilePort(server: http.Server, portFile: string): Promise<number> {
  const remembered = fs.existsSync(portFile) ? Number(fs.readFileSync(portFile, 'utf8')) : 0
  for (let port = remembered || randomPort(); ; port = randomPort()) {
    try {
      await once(server.listen(port, LOOPBACK), 'listening')
      if (!remembered) writeFileAtomicSync(portFile, String(port))
      return port
    } catch (error) {
      if (errorCode(error) !== 'EADDRINUSE') throw error
      if (port === remembered)
        console.warn('Kelo: the usual port is taken; using another this time')
    }
  }
}

async function send(answer: Response, response: http.ServerResponse): Promise<void> {
  response.writeHead(answer.status, Object.fromEntries(answer.headers))
  if (answer.body) await pipeline(answer.body, response)
  else response.end()
}

/** Listens on loopback and lets through only what the gate admits. Gives the address to open. */
export async function startServer({ portFile, answer, onSocket }: ServerDeps): Promise<string> {
  // An upload of a long video may take its time.
  const server = http.createServer({ requestTimeout: 0 })
  const gate = createGate(await listenOnProfilePort(server, portFile))
  // The channels bound their own payloads, and a recording's tracks are large.
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 0 })

  server.on('request', (request, response) => {
    const cookie = gate.tradeToken(request)
    if (cookie) {
      response.writeHead(303, { location: '/', 'set-cookie': cookie }).end()
    } else if (!gate.admits(request)) {
      response.writeHead(403).end()
    } else {
      answer(request)
        .then((answered) => send(answered, response))
        // A media element drops its requests whenever it seeks; there is nobody left to tell.
        .catch(() => response.destroy())
    }
  })

  server.on('upgrade', (request, socket, head) => {
    if (request.url === HOST_PATHS.socket && gate.admitsSocket(request)) {
      sockets.handleUpgrade(request, socket, head, onSocket)
    } else {
      socket.destroy()
    }
  })

  return gate.entryUrl
}
