import type { IncomingMessage } from 'node:http'
import https from 'node:https'
import { DownloadError } from './failures.ts'

const MODELS_SOURCE_MISSING = 'Model download source is not configured'
const MAX_REDIRECTS = 5
export const STALL_TIMEOUT_MS = 60_000

export interface DownloadSource {
  /** Without a trailing slash; empty when none is configured. */
  base: string
  /**
   * For tools that copy from the publishers, who redirect to other hosts. The application leaves
   * it off: a request tells its host the user's address.
   */
  crossOriginRedirects?: boolean
  /** For those tools as well, which may have to go through a proxy. */
  agent?: https.Agent
}

/** The body behind `url`, chunk by chunk, over HTTPS and from nowhere but the source. */
export async function* requestBody(
  source: DownloadSource,
  url: string,
  signal?: AbortSignal,
): AsyncGenerator<Buffer> {
  if (source.base === '') throw new DownloadError('MODEL_REFUSED', MODELS_SOURCE_MISSING)

  const stall = createStallTimer()
  const abandon = signal ? AbortSignal.any([signal, stall.signal]) : stall.signal
  try {
    const response = await followRedirects(source, url, (target) =>
      get(source, target, abandon, stall),
    )
    for await (const chunk of response) {
      // The time that the reader spends on a chunk is the disk's, not the network's.
      stall.stop()
      yield chunk
      stall.restart()
    }
    // A body that only the closing of the connection delimits ends quietly when abandoned.
    abandon.throwIfAborted()
  } catch (error) {
    throw abandon.aborted ? abandon.reason : error
  } finally {
    stall.stop()
  }
}

async function followRedirects(
  source: DownloadSource,
  url: string,
  request: (target: URL) => Promise<IncomingMessage>,
): Promise<IncomingMessage> {
  let target = new URL(url)
  for (let hop = 0; hop <= MAX_REDIRECTS; hop += 1) {
    assertAllowed(source, target)
    const response = await request(target)
    const { statusCode: status, headers } = response
    if (status === 200) return response

    response.destroy()
    if (!status || status < 300 || status > 399 || !headers.location) {
      throw new DownloadError('MODEL_HTTP_STATUS', `HTTP ${status ?? '?'} for ${url}`)
    }
    target = new URL(headers.location, target)
  }
  throw new DownloadError('MODEL_REFUSED', `Too many redirects: ${target}`)
}

function assertAllowed({ base, crossOriginRedirects }: DownloadSource, target: URL): void {
  if (target.protocol !== 'https:') {
    throw new DownloadError('MODEL_REFUSED', `Refusing non-https model URL: ${target}`)
  }
  if (!crossOriginRedirects && target.origin !== new URL(base).origin) {
    throw new DownloadError(
      'MODEL_REFUSED',
      `Refusing model URL outside the download source: ${target}`,
    )
  }
}

function get(
  { agent }: DownloadSource,
  target: URL,
  signal: AbortSignal,
  stall: StallTimer,
): Promise<IncomingMessage> {
  signal.throwIfAborted()
  stall.restart()
  return new Promise((resolve, reject) => {
    https.get(target, { agent: agent ?? false, signal }, resolve).on('error', reject)
  })
}

type StallTimer = ReturnType<typeof createStallTimer>

/** The operating system takes minutes to notice a dead connection. */
function createStallTimer() {
  const controller = new AbortController()
  let timer: NodeJS.Timeout | undefined
  const stop = () => clearTimeout(timer)
  const trip = () => {
    const message = `Model download stalled: no network data for ${STALL_TIMEOUT_MS} ms`
    controller.abort(new DownloadError('MODEL_STALLED', message))
  }
  return {
    signal: controller.signal,
    stop,
    restart() {
      stop()
      timer = setTimeout(trip, STALL_TIMEOUT_MS).unref()
    },
  }
}
