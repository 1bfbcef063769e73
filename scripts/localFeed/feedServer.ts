import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { pipeline, Readable } from 'node:stream'
import { isInsideRoot } from '../../src/main/util/isInsideRoot.ts'

const CONTENT_TYPES: Record<string, string> = { '.yml': 'text/yaml', '.sig': 'text/plain' }

/** No backslash, colon, blank or NUL, each of which means something to some file system. */
const PLAIN_PATH = /^\/[\w./-]*$/

interface FeedOptions {
  root: string
  corruptSig?: boolean
  log?: (line: string) => void
}

interface Answer {
  status: number
  headers?: http.OutgoingHttpHeaders
  body?: () => Readable
  note?: string
}

/** Still base64 of the same length, so that it is the value that fails and not the form. */
function corruptSignature(text: string): string {
  return text.trim().replace(/^./, (first) => (first === 'A' ? 'B' : 'A'))
}

function decodedPath(target: string): string | undefined {
  try {
    return decodeURIComponent(new URL(target, 'http://localhost').pathname)
  } catch {
    // The caller answers that the request is malformed.
    return undefined
  }
}

/** Undefined for anything but one byte range. It cannot be served when it starts after its end. */
function requestedRange(header: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (first === undefined) return undefined
  if (first === '') return { start: Math.max(0, size - Number(last)), end: size - 1 }
  return { start: Number(first), end: last ? Math.min(Number(last), size - 1) : size - 1 }
}

function fileAnswer(file: string, size: number, rangeHeader: string | undefined): Answer {
  const range = requestedRange(rangeHeader, size)
  if (range && range.start > range.end) {
    return { status: 416, headers: { 'Content-Range': `bytes */${size}` } }
  }
  return {
    status: range ? 206 : 200,
    headers: {
      'Content-Type': CONTENT_TYPES[path.extname(file)] ?? 'application/octet-stream',
      'Content-Length': range ? range.end - range.start + 1 : size,
      'Accept-Ranges': 'bytes',
      ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
    },
    body: () => fs.createReadStream(file, range),
  }
}

function corruptedAnswer(file: string): Answer {
  const text = corruptSignature(fs.readFileSync(file, 'utf8'))
  return {
    status: 200,
    headers: { 'Content-Type': CONTENT_TYPES['.sig'], 'Content-Length': Buffer.byteLength(text) },
    body: () => Readable.from(text),
    note: '  <-- SIGNATURE CORRUPTED ON PURPOSE',
  }
}

function answerTo(request: http.IncomingMessage, { root, corruptSig }: FeedOptions): Answer {
  if (request.method !== 'GET' && request.method !== 'HEAD') return { status: 405 }
  const wanted = decodedPath(request.url ?? '')
  if (wanted === undefined) return { status: 400 }
  if (!PLAIN_PATH.test(wanted) || wanted.split('/').includes('..')) return { status: 403 }

  const file = path.join(root, wanted)
  if (!isInsideRoot(root, file)) return { status: 403 }
  const stats = fs.existsSync(file) ? fs.statSync(file) : undefined
  if (!stats?.isFile()) return { status: 404 }
  if (corruptSig && file.endsWith('.sig')) return corruptedAnswer(file)
  return fileAnswer(file, stats.size, request.headers.range)
}

/** Serves a feed folder. It is not yet listening. */
export function createFeedServer(options: FeedOptions): http.Server {
  return http.createServer((request, response) => {
    const { status, headers, body, note = '' } = answerTo(request, options)
    response.writeHead(status, headers)
    // A transfer that breaks off closes the connection, which tells the client.
    if (body && request.method === 'GET') pipeline(body(), response, () => {})
    else response.end()
    options.log?.(`${request.method} ${request.url} -> ${status}${note}`)
  })
}
