import { CLIENT_API_HEADER, CLIENT_API_VERSION } from '@kelo/shared-types'
import { HttpError } from './errors.ts'

const CLIENT_API_HEADERS = { [CLIENT_API_HEADER]: String(CLIENT_API_VERSION) }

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
  const send: Send = (method, path, { body, token, signal, headers, redirect } = {}) =>
    fetch(baseUrl + path, {
      method,
      headers: {
        ...CLIENT_API_HEADERS,
        ...headers,
        ...(body !== undefined && { 'content-type': 'application/json' }),
        ...(token && { authorization: `Bearer ${token}` }),
      },
      body: JSON.stringify(body),
      signal,
      redirect,
    })

  return {
    send,
    rawFetch: (method, path, options) =>
      send(method, path, { ...options, headers: { 'accept-language': getLocale() } }),
  }
}

export async function assertOk(response: Response): Promise<void> {
  if (response.ok) return
  // The status says enough when the body is lost.
  throw new HttpError(response.status, await response.text().catch(() => ''))
}

/** The JSON value of a successful answer, taken on trust as a `T`; undefined when it is empty. */
export async function parse<T = unknown>(response: Response): Promise<T> {
  await assertOk(response)
  const text = await response.text()
  return text === '' ? (undefined as T) : JSON.parse(text)
}

/** Frees the connection of an answer whose body nobody will read. */
export function discard(response: Response): void {
  // Cancelling fails only when the connection has gone already.
  response.body?.cancel().catch(() => {})
}
