import fs from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import https from 'node:https'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { MODEL_LAYOUT, MODEL_NAMES } from '../../../src/main/models/layout.ts'
import { generatedModelsDir, generatedPins } from '../generatedModels/modelsFolder.ts'
import { listenOnLoopback } from '../listen.ts'
import { testTls } from '../tls.ts'

export type HostFault =
  | { kind: 'status'; status: number }
  /** To the same file, under another path or under another name of this machine. */
  | { kind: 'redirect'; to: 'same-origin' | 'other-origin' | 'plain-http' }
  /** Closes the connection without an answer. */
  | { kind: 'hang-up' }
  /** Sends half of the file; the rest follows once `until` resolves, or never. */
  | { kind: 'stall'; until?: Promise<unknown> }
  /** Sends half of the file and closes the connection. */
  | { kind: 'cut' }
  /** Sends the file in twenty pieces, without a declared length. */
  | { kind: 'slow'; pauseMs: number }
  | { kind: 'wrong-bytes' }
  /** Sends the file, and goes on sending. */
  | { kind: 'endless' }

interface HostRequest {
  method: string
  url: string
  /** The file's path in its repository, such as "tokens.txt". */
  file: string
}

export interface ModelHost {
  /** The download base. */
  url: string
  /** Points an unpackaged Kelo, or any Node process, at this host. */
  env: { KELO_MODELS_BASE_URL: string; NODE_EXTRA_CA_CERTS: string }
  requests: HostRequest[]
  /** Answers the next `times` requests for `file` with a fault; null mends it. */
  setFault(file: string, fault: HostFault | null, times?: number): void
  close(): Promise<void>
}

const FILE_URL = /\/(?<repo>[^/]+)\/resolve\/(?<revision>[^/]+)\/(?<file>.+)$/
const SLOW_PIECES = 20

/**
 * Serves the models under `root` as the download source does. It also stands in for the
 * publishers: any owner may precede a repository, and "main" names the pinned revision.
 * To reach it from this process, call `trustTestCa`.
 */
export async function startModelHost(root = generatedModelsDir()): Promise<ModelHost> {
  const pins = generatedPins()
  const requests: HostRequest[] = []
  const faults = new Map<string, { fault: HostFault | null; times: number }>()

  function takeFault(file: string): HostFault | null {
    const entry = faults.get(file)
    if (!entry || entry.times === 0) return null
    entry.times -= 1
    return entry.fault
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
    const url = new URL(request.url ?? '/', `https://${request.headers.host}`)
    const { repo, revision, file = '' } = FILE_URL.exec(url.pathname)?.groups ?? {}
    requests.push({ method: request.method ?? '', url: url.href, file })

    const model = MODEL_NAMES.find((name) => MODEL_LAYOUT[name].repo === repo)
    const pin = model && pins[model]
    if (!model || !pin?.files[file] || (revision !== 'main' && revision !== pin.revision)) {
      return response.writeHead(404).end()
    }
    response.setHeader('x-repo-commit', `${pin.revision}`)
    if (request.method === 'HEAD') return response.end()

    const filePath = path.join(root, MODEL_LAYOUT[model].dir, file)
    const fault = takeFault(file)
    if (fault) return misbehave(fault, fs.readFileSync(filePath), url, response)
    response.setHeader('content-length', fs.statSync(filePath).size)
    return pipeline(fs.createReadStream(filePath), response)
  }

  const tls = testTls()
  const server = https.createServer({ key: tls.key, cert: tls.cert }, (request, response) => {
    // Clients are free to leave in the middle of an answer.
    serve(request, response).catch(() => response.destroy())
  })
  const url = `https://127.0.0.1:${await listenOnLoopback(server)}`

  return {
    url,
    env: { KELO_MODELS_BASE_URL: url, ...tls.env },
    requests,
    setFault: (file, fault, times = Infinity) => void faults.set(file, { fault, times }),
    async close() {
      const closed = new Promise((resolve) => server.close(resolve))
      server.closeAllConnections()
      await closed
    },
  }
}

async function misbehave(fault: HostFault, body: Buffer, url: URL, response: ServerResponse) {
  const half = body.length >> 1
  const startBody = () => response.writeHead(200, { 'content-length': body.length })

  switch (fault.kind) {
    case 'status':
      return response.writeHead(fault.status).end()
    case 'redirect': {
      const location = {
        'same-origin': `/moved${url.pathname}`,
        'other-origin': `https://localhost:${url.port}${url.pathname}`,
        'plain-http': `http://${url.host}${url.pathname}`,
      }[fault.to]
      return response.writeHead(302, { location }).end('Moved')
    }
    case 'hang-up':
      return response.destroy()
    case 'stall':
      startBody().write(body.subarray(0, half))
      return fault.until?.then(() => response.end(body.subarray(half)))
    case 'cut':
      return startBody().write(body.subarray(0, half), () => response.destroy())
    case 'slow': {
      const piece = Math.ceil(body.length / SLOW_PIECES)
      for (let start = 0; start < body.length && !response.destroyed; start += piece) {
        response.write(body.subarray(start, start + piece))
        await delay(fault.pauseMs)
      }
      return response.end()
    }
    case 'endless':
      while (!response.destroyed) {
        response.write(body)
        await delay(1)
      }
      return
    case 'wrong-bytes':
      return startBody().end(body.map((byte) => byte ^ 0xff))
  }
}
