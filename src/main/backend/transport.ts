import { CLIENT_API_HEADER, CLIENT_API_VERSION } from '@kelo/shared-types'
import type { z } from 'zod'
import { readAtMost } from '../util/readAtMost.ts'
import { HttpError } from './errors.ts'

const CLIENT_API_HEADERS = { [CLIENT_API_HEADER]: String(CLIENT_API_VERSION) }

/** Far over any real answer: a list of templates, a feed, a summary of the longest meeting. */
const MAX_BODY_BYTES = 16 * 1024 * 1024
const MAX_REDIRECTS = 5

export type Method = 'GET' | 'POST' | 'PATCH' | 'DELETE'

interface RequestOptions {
  /** Sent as JSON. */
  body?: unknown
  /** The bearer token. Without one the request is anonymous. */
  token?: string | null
  signal?: AbortSignal
  headers?: Record<string, string>
  redirect?: RequestInit['redirect']
}

/** Resolves with the answer whatever its status; a failure is `fetch`'s own error, unchanged. */
type Send = (method: Method, path: string, options?: RequestOptions) => Promise<Response>

export interface Transport {
  send: Send
  /** Also names the UI's language, in which the service words its mails and templates. */
  rawFetch: Send
}

export interface TransportDeps {
  baseUrl: string
  getLocale: () => string
}

export function createTransport({ baseUrl, getLocale }: TransportDeps): Transport {
  const send: Send = (method, path, { body, token, signal, headers, redirect } = {}) => {
    const request = {
      method,
      headers: {
        ...CLIENT_API_HEADERS,
        ...headers,
        ...(body !== undefined && { 'content-type': 'application/json' }),
        ...(token && { authorization: `Bearer ${token}` }),
      },
      body: JSON.stringify(body),
      signal,
    }
    const isPrivate = body !== undefined || Boolean(token)
    return isPrivate && !redirect
      ? fetchFromOrigin(baseUrl + path, request)
      : fetch(baseUrl + path, { ...request, redirect })
  }

  return {
    send,
    rawFetch: (method, path, options) =>
      send(method, path, { ...options, headers: { 'accept-language': getLocale() } }),
  }
}

/** `fetch` itself would take a transcript or a password wherever a redirect points. */
async function fetchFromOrigin(
  url: string,
  { method, ...request }: RequestInit,
): Promise<Response> {
  let target = url
  for (let redirects = 0; ; redirects += 1) {
    const response = await fetch(target, { ...request, method, redirect: 'manual' })
    const { status, headers } = response
    // The others would turn a change into a mere question.
    const isRepeatable = status === 307 || status === 308 || method === 'GET'
    const location = status > 300 && status < 400 && isRepeatable && headers.get('location')
    const next = location ? URL.parse(location, target) : null
    if (next?.origin !== new URL(target).origin || redirects === MAX_REDIRECTS) return response
    discard(response)
    target = next.href
  }
}

/** Undefined for a body that goes on and on. */
async function readText({ body }: Response): Promise<string | undefined> {
  if (!body) return ''
  const bytes = await readAtMost(body, MAX_BODY_BYTES)
  return bytes ? new TextDecoder().decode(bytes) : undefined
}

export async function assertOk(response: Response): Promise<void> {
  if (response.ok) return
  // The status says enough when the body is lost.
  throw new HttpError(response.status, await readText(response).catch(() => ''))
}

/** The JSON value of a successful answer; undefined when it is empty. */
export async function parse(response: Response): Promise<unknown> {
  await assertOk(response)
  const text = await readText(response)
  if (text === undefined) throw new Error('Kelo backend: the answer is too long')
  try {
    return text === '' ? undefined : JSON.parse(text)
  } catch {
    // The error would quote the answer.
    throw new Error('Kelo backend: the answer is no JSON')
  }
}

/** What the service leaves empty counts as absent. */
const withoutNulls = (answer: unknown): unknown =>
  JSON.parse(JSON.stringify(answer ?? null), (_, value) => value ?? undefined)

/** An answer of another shape is as good as none. */
export function checked<T>(schema: z.ZodType<T>, answer: unknown): T {
  const { data, success } = schema.safeParse(withoutNulls(answer))
  if (success) return data
  throw new Error('Kelo backend: the answer has an unknown shape')
}

/** Frees the connection of an answer whose body nobody will read. */
export function discard(response: Response): void {
  // Cancelling fails only when the connection has gone already.
  response.body?.cancel().catch(() => {})
}
