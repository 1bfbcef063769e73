/*
 * Runs the HTTP client against a local feed server and checks what comes back, what the server got
 * to see and how long a request may take. A test registers an answer with `serve`, passes the
 * resulting URL to the client and compares the status or the refusal reason that `outcome`
 * returns. The server and its `requests` log are shared by all tests, so the log is emptied before
 * each one. The time limit tests fake the clock while the sockets stay real, which is why they
 * wait for real network events before they move it.
 */
import { once } from 'node:events'
import type { ServerResponse } from 'node:http'
import net from 'node:net'
import { inspect } from 'node:util'
import zlib from 'node:zlib'
import { afterAll, afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { type Answerer, startFeedServer } from '../../../../test/support/calendar/feedServer.ts'
import {
  PRIVATE_HOST,
  testNetwork,
  UNTRUSTED_HOST,
} from '../../../../test/support/calendar/network.ts'
import { listenOnLoopback } from '../../../../test/support/listen.ts'
import { systemNetwork } from '../../shell/systemNetwork.ts'
import { MAX_BODY_BYTES } from './responseBody.ts'
import { createSafeHttp, type SafeRequest } from './safeHttp.ts'
import type { SafeHttpError } from './safeHttpError.ts'

/**
 * Started at the top level and not in a hook, because the `test.each` tables call `serve` while
 * the tests are still being collected.
 */
const server = await startFeedServer()
const { serve, requests } = server
const http = createSafeHttp(testNetwork)
afterAll(server.close)
// Emptied in place: `requests` is the server's own array, and a new one would not be filled.
beforeEach(() => void requests.splice(0))

const FEED: SafeRequest = { redirect: { mode: 'any-https' } }
/**
 * Cyrillic text and a colon in the password show that the body and the credentials are encoded as
 * UTF-8 and that the password is not cut at its colon.
 */
const DAV: SafeRequest = {
  method: 'propfind',
  body: '<вопрос/>',
  redirect: { mode: 'same-origin', credentials: { username: 'анна', password: 'p:w' } },
}

const ok: Answerer = (response) => response.end('ok')
/**
 * Gives back the URL that redirects, so calls can be nested into a chain, built from its last hop
 * to its first.
 */
const redirect = (status: number, location: string) =>
  serve((response) => response.writeHead(status, { location }).end())
const encoded = (encoding: string, body: Buffer | string) =>
  serve((response) => response.writeHead(200, { 'content-encoding': encoding }).end(body))

/**
 * Success gives a number and failure a string, so one `toBe` tells them apart. It does not reject
 * on a failed request, which `expectTimeoutIn` relies on.
 */
const outcome = (url: string, request = FEED, client = http) =>
  client.request(url, request).then(
    ({ status }) => status,
    (error: SafeHttpError) => error.reason,
  )

test('hands back any final answer, and sends no Authorization header but its own', async () => {
  const url = serve((response) => response.writeHead(401, { 'X-Why': 'no' }).end('нельзя'))
  const headers = { authorization: 'Bearer x', 'accept-encoding': 'zstd', Depth: '1' }

  const answer = await http.request(url.replace('https', 'webcal'), { ...FEED, headers })

  expect(answer).toMatchObject({ status: 401, body: 'нельзя', url, headers: { 'x-why': 'no' } })
  expect(requests[0]?.headers).toMatchObject({ 'accept-encoding': 'gzip', depth: '1' })
  expect(requests[0]?.headers).not.toHaveProperty('authorization')
})

describe('addresses', () => {
  test.each([
    ['https://127.0.0.1:8443/', 'blocked'],
    ['https://192.168.1.1/', 'blocked'],
    ['https://localhost:8443/', 'invalid_url'],
    ['http://example.com/', 'insecure_url'],
  ])("the product's own client refuses %s", async (url, reason) => {
    expect(await outcome(url, FEED, createSafeHttp(systemNetwork))).toBe(reason)
  })

  test('judges every address of a name, anew for each request', async () => {
    const open = { address: '93.184.216.34', family: 4 }
    // One entry is used up per lookup. The second mixes a public address with a mapped loopback
    // one, and a single blocked address is enough to refuse the whole name.
    const answers = [[open], [open, { address: '::ffff:127.0.0.1', family: 6 }], []]
    const client = createSafeHttp({ ...testNetwork, lookup: async () => answers.shift() ?? [] })
    const url = serve(ok)

    for (const expected of [200, 'blocked', 'unreachable']) {
      expect(await outcome(url, FEED, client)).toBe(expected)
    }
    expect(requests).toHaveLength(1)
  })

  test.each([
    ['a private address', serve(ok, PRIVATE_HOST), 'blocked'],
    ['an untrusted certificate', serve(ok, UNTRUSTED_HOST), 'tls'],
    ["another host's certificate", serve(ok, 'a.b.example.com'), 'tls'],
    ['an unknown name', serve(ok, 'feeds.example.edu'), 'unreachable'],
    ['a dropped connection', serve((response) => response.destroy()), 'unreachable'],
  ])('fails on %s with nothing but a reason', async (_, url, reason) => {
    // This variable turns off Node's default certificate check. The two `tls` rows still fail
    // because the exchange sets `rejectUnauthorized` itself.
    vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0')
    vi.spyOn(process, 'emitWarning').mockImplementation(() => {})
    const error = await http.request(url, DAV).catch((error: unknown) => error)

    expect(error).toMatchObject({ name: 'SafeHttpError', message: reason, reason })
    // `inspect` also prints the stack and any cause, where a host name, a path or the password
    // could otherwise linger.
    expect(inspect(error)).not.toMatch(/example|\.ics|p:w/)
  })
})

describe('redirects', () => {
  test('a feed follows three, to any host, and not a fourth', async () => {
    const last = serve(ok, 'cdn.example.org')
    const three = redirect(301, new URL(redirect(303, redirect(308, last))).pathname)

    expect(await http.request(three, FEED)).toMatchObject({ body: 'ok', url: last })
    expect(await outcome(redirect(302, three))).toBe('redirect_blocked')
    // Four requests for each call. The first makes three hops and reaches `last`; the second
    // spends its three hops on 301, 303 and 308, and the redirect that the 308 answers with is
    // refused before `last` is asked again.
    expect(requests).toHaveLength(8)
  })

  test('within the origin, the method, the body and the credentials go along', async () => {
    expect(await outcome(redirect(301, serve(ok)), DAV)).toBe(200)
    const authorization = `Basic ${Buffer.from('анна:p:w').toString('base64')}`
    const expected = { method: 'PROPFIND', body: '<вопрос/>', headers: { authorization } }
    expect(requests).toMatchObject([expected, expected])
  })

  test.each([
    ['credentials to another host', 307, serve(ok, 'other.example.com'), DAV, 'redirect_blocked'],
    ['credentials to another port', 307, 'https://feeds.example.com/', DAV, 'redirect_blocked'],
    ['a query into a GET', 303, serve(ok), DAV, 'redirect_blocked'],
    ['to plain HTTP', 302, 'http://example.com/', FEED, 'redirect_blocked'],
    ['to an intranet name', 302, 'https://nas.lan/', FEED, 'redirect_blocked'],
    ['to loopback', 302, 'https://127.0.0.1/', FEED, 'blocked'],
    ['to a name with a private address', 302, serve(ok, PRIVATE_HOST), FEED, 'blocked'],
  ])('never redirects %s', async (_, status, location, request, reason) => {
    expect(await outcome(redirect(status, location), request)).toBe(reason)
    // The one request is the one that was answered with the redirect; the target was not
    // contacted.
    expect(requests).toHaveLength(1)
  })
})

describe('bodies', () => {
  const fast = { params: { [zlib.constants.BROTLI_PARAM_QUALITY]: 1 } }

  test.each([
    ['GZIP', (body: Buffer) => zlib.gzipSync(body)],
    ['deflate', (body: Buffer) => zlib.deflateSync(body)],
    ['br', (body: Buffer) => zlib.brotliCompressSync(body, fast)],
    ['identity', (body: Buffer) => body],
  ])('reads %s up to the cap and not a byte more', async (encoding, encode) => {
    // A run of one letter compresses to very little, so in the compressed codings it is the
    // decoded size that meets the cap. At exactly 10,485,760 bytes the body passes, and one more
    // is too large.
    const ofSize = (size: number) => encoded(encoding, encode(Buffer.alloc(size, 'a')))

    expect((await http.request(ofSize(MAX_BODY_BYTES), FEED)).body.length).toBe(MAX_BODY_BYTES)
    expect(await outcome(ofSize(MAX_BODY_BYTES + 1))).toBe('too_large')
  })

  test.each([
    ['gzip', ''],
    ['br', ''],
    ['gzip', 'not gzip'],
    ['zstd', 'x'],
  ])('knows a refusal in %s by its status, though its body is "%s"', async (coding, body) => {
    // From status 300 up, `readBody` swallows a decoding failure and returns the chunks it has,
    // here none.
    const headers = { 'content-encoding': coding }
    const url = serve((response) => response.writeHead(401, headers).end(body))
    expect(await http.request(url, FEED)).toMatchObject({ status: 401, body: '' })
  })

  test('hangs up on a refusal whose body goes on in an unknown coding', async () => {
    // Written but not ended, so the server keeps the connection open. If the client did not
    // destroy its request, four attempts would use up the pool and the fifth would wait for a free
    // place.
    const url = serve((response) =>
      response.writeHead(401, { 'content-encoding': 'zstd' }).write('x'),
    )
    // More often than a server is given connections at once.
    for (let attempt = 0; attempt < 5; attempt += 1) expect(await outcome(url)).toBe(401)
  })

  test('refuses a declared length over the cap without waiting for the body', async () => {
    const url = serve((response) =>
      response.writeHead(200, { 'content-length': MAX_BODY_BYTES + 1 }).flushHeaders(),
    )
    expect(await outcome(url)).toBe('too_large')
  })

  // These answers have status 200, so unlike with a 401 a broken body fails the request.
  test.each([
    ['in an unknown coding', encoded('zstd', 'x')],
    ['of corrupt data', encoded('gzip', 'not gzip')],
    ['that is cut short', serve((response) => response.write('half', () => response.destroy()))],
  ])('fails on a body %s', async (_, url) => {
    expect(await outcome(url)).toBe('unreachable')
  })
})

describe('time limits', () => {
  // `setImmediate` and the network stay real; `heardRequest` needs both to make progress while the
  // clock stands still.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
  afterEach(() => void vi.useRealTimers())

  // Counts from the present fake time. One millisecond early the request must still be pending,
  // which pins the limit from both sides.
  async function expectTimeoutIn(ms: number, pending: Promise<unknown>): Promise<void> {
    const settled = vi.fn()
    void pending.then(settled)
    await vi.advanceTimersByTimeAsync(ms - 1)
    expect(settled).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(await pending).toBe('timeout')
  }

  /** A request that has reached the server. Each `send…` waits until the client has read it. */
  async function heldRequest() {
    const reached = Promise.withResolvers<ServerResponse>()
    let onByte = () => {}
    const client = createSafeHttp({
      ...testNetwork,
      request: (options, onResponse) =>
        testNetwork.request(options, (response) => {
          onResponse(response)
          // A `data` listener sets the stream flowing, so this one waits until the client has
          // attached its own. Being second, it also runs after the client has restarted its idle
          // limit.
          setImmediate(() => response.on('data', () => onByte()))
          onByte()
        }),
    })
    // The handler merely hands over the response object, so the request stays unanswered until a
    // test acts on it.
    const pending = outcome(serve(reached.resolve), FEED, client)
    const response = await reached.promise
    const heard = (act: () => void) =>
      new Promise<void>((resolve) => {
        // Must be set before `act`, or the arrival could be missed. There is one slot, so each
        // send has to be awaited before the next.
        onByte = () => setImmediate(resolve)
        act()
      })
    // `pending` travels inside an object, since an async function that returned the promise itself
    // would wait for it to settle.
    return {
      pending,
      closed: once(response, 'close'),
      sendHeaders: () => heard(() => response.flushHeaders()),
      sendByte: () => heard(() => response.write('x')),
    }
  }

  test('a server that never shakes hands gets 10 s', async () => {
    // Accepts the connection and discards what it reads, so the TLS handshake does not finish and
    // the connect limit keeps running.
    const mute = net.createServer((socket) => socket.resume())
    const port = await listenOnLoopback(mute)
    onTestFinished(() => void mute.close())

    const pending = outcome(`https://example.com:${port}/`)
    await once(mute, 'connection')
    await expectTimeoutIn(10_000, pending)
  })

  test('a server that never answers gets 30 s, and loses the connection', async () => {
    const { pending, closed } = await heldRequest()
    // The connect limit stopped with the handshake and the idle limit starts with the headers, so
    // in between just the overall limit applies.
    await expectTimeoutIn(30_000, pending)
    await closed
  })

  test('silence after the headers gets 15 s', async () => {
    const { pending, sendHeaders } = await heldRequest()
    await sendHeaders()
    await expectTimeoutIn(15_000, pending)
  })

  test('a trickle ends after 30 s in all', async () => {
    const { pending, sendHeaders, sendByte } = await heldRequest()
    await sendHeaders()
    // Both pauses stay below the 15 s idle limit, and each byte restarts it. After 20 s the idle
    // limit would last until 35 s, but the overall one ends the request at 30 s.
    for (const pause of [10_000, 10_000]) {
      await vi.advanceTimersByTimeAsync(pause)
      await sendByte()
    }
    await expectTimeoutIn(10_000, pending)
  })
})

test('requests beyond the four connections to one server wait their turn', async () => {
  const url = serve(ok)
  // Four run at once and six queue in the agent's pool, where they must neither get lost nor time
  // out.
  const outcomes = await Promise.all(Array.from({ length: 10 }, () => outcome(url)))
  expect(outcomes).toEqual(Array(10).fill(200))
})
