import fs from 'node:fs'
import type { IncomingMessage } from 'node:http'
import path from 'node:path'
import { HOST_PATHS, type HostInfo } from '../../../shared/browserHost/protocol.ts'
import { MEETING_AUDIO_BASE } from '../../../shared/meetings/meetingAudioUrl.ts'
import type { SchemeHandler } from '../shell.ts'
import type { Transfers } from './transfers.ts'

interface RouteDeps {
  platform: string
  bridgeScript: string
  handlers: ReadonlyMap<string, SchemeHandler>
  transfers: Transfers
  keepParcel(name: string, body: IncomingMessage): Promise<Response>
  /** What the window was told to load, and with which arguments. */
  page(): { origin: string; launchArguments: string[] } | undefined
}

/** Electron runs the bridge ahead of the page's scripts; here it has to be the first of them. */
async function withBridge(answer: Response): Promise<Response> {
  if (!answer.headers.get('content-type')?.startsWith('text/html')) return answer
  const html = await answer.text()
  const headers = new Headers(answer.headers)
  headers.delete('content-length')
  const script = `<script src="${HOST_PATHS.bridge}"></script>`
  return new Response(html.replace('<script', `${script}<script`), {
    status: answer.status,
    headers,
  })
}

/** Answers an admitted HTTP request with what Electron would have got from the URL schemes. */
export function createRoutes(deps: RouteDeps) {
  const { platform, bridgeScript, handlers, transfers, keepParcel, page } = deps

  function load(url: string, { headers: { range, accept } }: IncomingMessage): Promise<Response> {
    const request = new Request(url, {
      headers: { ...(range && { range }), ...(accept && { accept }) },
    })
    // An address without a handler is the development server's.
    const handler = handlers.get(new URL(url).protocol.slice(0, -1)) ?? fetch
    return handler(request)
  }

  async function bridge(launchArguments: string[]): Promise<Response> {
    const info: HostInfo = {
      platform,
      launchArguments,
      meetingAudioBase: HOST_PATHS.audio,
      uploads: { folder: transfers.folder(), separator: path.sep },
    }
    const code = await fs.promises.readFile(bridgeScript, 'utf8')
    return new Response(`globalThis.keloHost = ${JSON.stringify(info)};\n${code}`, {
      headers: { 'content-type': 'text/javascript; charset=utf-8', 'cache-control': 'no-store' },
    })
  }

  return async (request: IncomingMessage): Promise<Response> => {
    const url = request.url ?? ''
    const shown = page()
    if (!shown || !url.startsWith('/')) return new Response(null, { status: 404 })

    const below = (prefix: string) => url.startsWith(prefix) && url.slice(prefix.length)
    const audio = below(HOST_PATHS.audio)
    const upload = request.method === 'PUT' && below(HOST_PATHS.upload)
    const parcel = request.method === 'PUT' && below(HOST_PATHS.parcel)
    const download = below(HOST_PATHS.download)

    if (url === HOST_PATHS.bridge) return bridge(shown.launchArguments)
    // A browser asks for this by itself, and would log a failure as the page's.
    if (url === '/favicon.ico') return new Response(null, { status: 204 })
    if (audio) return load(MEETING_AUDIO_BASE + audio, request)
    if (upload) return transfers.receive(upload, request)
    if (parcel) return keepParcel(parcel, request)
    if (download) return transfers.serve(download)
    return withBridge(await load(shown.origin + url, request))
  }
}
