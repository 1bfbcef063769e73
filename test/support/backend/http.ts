import type { IncomingHttpHeaders } from 'node:http'
import type { z } from 'zod'

export interface BackendRequest {
  /** The path with its query, as it was sent. */
  url: string
  /** The decoded value of the route's `:id`, or the empty text. */
  id: string
  headers: IncomingHttpHeaders
  /** The bearer token, valid or not. */
  token: string | undefined
  /** The JSON value of the body; its text when it is not JSON. */
  body: unknown
}

export type Chunk = string | Uint8Array

export interface Reply {
  status: number
  headers: Record<string, string>
  /** Each chunk is written on its own. A body that throws breaks the connection. */
  body: Iterable<Chunk> | AsyncIterable<Chunk>
}

export type Handler = (request: BackendRequest) => Reply

/** Text and bytes are sent as they are, any other value as JSON. */
export function reply(status: number, body?: unknown, headers: Record<string, string> = {}): Reply {
  if (body === undefined) return { status, headers, body: [] }
  if (typeof body === 'string' || body instanceof Uint8Array) {
    return { status, headers, body: [body] }
  }
  return reply(status, JSON.stringify(body), { 'content-type': 'application/json', ...headers })
}

/** Thrown by a handler to answer with a status and a code. */
export class Refusal extends Error {
  readonly reply: Reply

  constructor(status: number, code: string, details?: unknown) {
    super(code)
    this.reply = reply(status, { code, details })
  }
}

export function bodyOf<T>(request: BackendRequest, schema: z.ZodType<T>): T {
  const body = schema.safeParse(request.body)
  if (!body.success) throw new Refusal(400, 'validation_failed', body.error.issues)
  return body.data
}
