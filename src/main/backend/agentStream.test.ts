/*
 * Runs the client's answer stream against a test backend and checks two things together: how the
 * call ends, and which pieces of text had been handed over by then. A test first sets what the
 * backend will send, then asks, and where timing matters it waits for the first piece before it
 * cancels, breaks the connection or changes the account. A call can end as an answer, as tool
 * calls, as aborted or with an error, and several tests also wait for the backend to see the
 * connection closed.
 */
import { AGENT_ANSWER_MAX_CHARS } from '@kelo/validation'
import { expect, test } from 'vitest'
import type { StandInBackend } from '../../../test/support/backend/backend.ts'
import { signedInCloud } from '../../../test/support/backend/testCloud.ts'
import type { BackendClient } from './backendClient.ts'
import { ACCOUNT_CHANGED_MESSAGE } from './errors.ts'

const STREAM = 'POST /agent/stream'
const place = { meetingId: 'm1', title: 'Планёрка', tc: '05:12' }
const request = {
  mode: 'query' as const,
  query: 'Что решили? 🙂',
  fragments: [{ n: 1, date: '2026-10-02', ...place }],
}

/**
 * Hands back the outcome without waiting for it, so that a test can step in midway. "started"
 * resolves at the first piece; later calls of resolve change nothing.
 */
function ask(client: BackendClient, signal?: AbortSignal) {
  const deltas: string[] = []
  const started = Promise.withResolvers<void>()
  const onDelta = (text: string) => {
    deltas.push(text)
    started.resolve()
  }
  return { deltas, started: started.promise, outcome: client.agentStream(request, onDelta, signal) }
}

test.each([{}, { pieceBytes: 1 }, { pieceBytes: 7, crlf: true }])(
  'streams an answer after renewing its token, delivered as %j',
  async (delivery) => {
    const { backend, client } = await signedInCloud()
    backend.expireAccessTokens()
    backend.always(STREAM).deliver(delivery)
    const { deltas, outcome } = ask(client)

    const a = 'Ответ на вопрос «Что решили? 🙂».'
    // The citation is the fragment's place without its "n" and "date". The strict comparison would
    // also fail on an extra key that is undefined.
    expect(await outcome).toStrictEqual({ kind: 'answer', citation: [place], a })
    expect(deltas).toEqual(['Ответ ', 'на вопрос ', '«Что решили? 🙂».'])
    // The first request, at index 0, went out with the expired token; the one after the renewal
    // has to carry the same body.
    expect(backend.requests(STREAM)[1]).toMatchObject({
      body: request,
      headers: { 'x-kelo-client-api': '2', accept: 'text/event-stream' },
    })
  },
)

const call = (id: string) => ({ id, name: 'search_meetings', args: { query: 'бюджет' } })

// What the expected values fix: the note "later" is dropped while "cutoff" stays, a calendar
// citation is left out, an empty "a" is kept, and a "toolSearch" frame becomes a tool call with
// the id "legacy_0".
test.each([
  [
    { done: true, citation: [], budgetNote: 'later' },
    { kind: 'answer', citation: [] },
  ],
  [
    { done: true, citation: [{ ...place, kind: 'calendar' }], budgetNote: 'cutoff', a: '' },
    { kind: 'answer', citation: [], budgetNote: 'cutoff', a: '' },
  ],
  [{ toolCalls: [call('c1')] }, { kind: 'toolCalls', calls: [call('c1')] }],
  [{ toolSearch: { query: 'бюджет' } }, { kind: 'toolCalls', calls: [call('legacy_0')] }],
])('ends the round at %j and closes the connection', async (frame, expected) => {
  const { backend, client } = await signedInCloud()
  // The delta after the closing frame must not reach the caller, so the list of deltas has to stay
  // empty.
  backend.agent.live().send(frame, { delta: 'too late' })
  const { deltas, outcome } = ask(client)

  expect(await outcome).toStrictEqual(expected)
  expect(deltas).toEqual([])
  // Would hang until the test times out if the client left the connection open after its last
  // frame.
  await (await backend.waitForRequest(STREAM)).closed
})

// Each row holds the message, what spoils the stream, and the text handed over before that. In the
// third, "a" and the long piece are together one character over the limit, so "a" arrives and the
// long piece does not.
test.each<[string, (backend: StandInBackend) => unknown, string[]]>([
  [
    'agent_stream_interrupted',
    (backend) => backend.once(STREAM).deliver({ cutAt: 45 }),
    ['Ответ '],
  ],
  ['agent_stream_interrupted', ({ agent }) => agent.frames({ delta: 'a' }, 'data: {\n\n'), ['a']],
  [
    'agent_stream_interrupted',
    ({ agent }) => agent.reply({ answer: ['a', 'b'.repeat(AGENT_ANSWER_MAX_CHARS)] }),
    ['a'],
  ],
  ['llm_unavailable', ({ agent }) => agent.reply({ error: 'llm_unavailable' }), []],
  ['Kelo: /agent/stream response has no body', (backend) => backend.once(STREAM).answer(204), []],
  [
    'Kelo backend: HTTP 402 [quota_exceeded][neededSeconds=2700,availableSeconds=1200]',
    (backend) =>
      backend
        .once(STREAM)
        .answer(402, { code: 'quota_exceeded', neededSeconds: 2700, availableSeconds: 1200 }),
    [],
  ],
])('fails with "%s" and keeps what was delivered (%#)', async (message, spoil, delivered) => {
  const { backend, client } = await signedInCloud()
  spoil(backend)
  const { deltas, outcome } = ask(client)
  // Compares the whole message, where toThrow with a string would accept it as part of a longer
  // one.
  await expect(outcome).rejects.toMatchObject({ message })
  expect(deltas).toEqual(delivered)
})

test('is interrupted when the connection breaks in the middle of an answer', async () => {
  const { backend, client } = await signedInCloud()
  const stream = backend.agent.live()
  stream.send({ delta: 'Hello' })
  const { deltas, started, outcome } = ask(client)
  // Without this wait the reset could come before any text, and the break would not be in the
  // middle of an answer.
  await started
  stream.reset()

  await expect(outcome).rejects.toMatchObject({ message: 'agent_stream_interrupted' })
  expect(deltas).toEqual(['Hello'])
})

test('ends as aborted when it is cancelled in the middle of an answer', async () => {
  const { backend, client } = await signedInCloud()
  const cancel = new AbortController()
  backend.agent.live().send({ delta: 'Hello' })
  const { deltas, started, outcome } = ask(client, cancel.signal)
  await started
  cancel.abort()

  // Cancelling is an outcome, not an error: the promise resolves, and the text so far stays with
  // the caller.
  expect(await outcome).toEqual({ kind: 'aborted' })
  expect(deltas).toEqual(['Hello'])
  await (await backend.waitForRequest(STREAM)).closed
})

test('lets its refresh finish when it is cancelled, so that the session survives', async () => {
  const { backend, client, anna } = await signedInCloud()
  const cancel = new AbortController()
  backend.expireAccessTokens()
  const held = backend.once('POST /auth/refresh').hold()
  const { outcome } = ask(client, cancel.signal)
  // The cancel has to fall while the refresh is under way, so it waits until the backend holds
  // that request, and the reply is released after it.
  await held.arrived
  cancel.abort()
  held.release()

  expect(await outcome).toEqual({ kind: 'aborted' })
  expect(await client.getMe()).toMatchObject({ email: anna.email })
})

test('delivers nothing more once another account has signed in', async () => {
  const { backend, client, signIn, boris } = await signedInCloud()
  const live = backend.agent.live()
  live.send({ delta: 'for Anna' })
  const { deltas, started, outcome } = ask(client)
  await started
  await signIn(boris)
  // Both frames are well formed and would complete the answer, so it is the change of account that
  // has to make the call fail.
  live.send({ delta: 'still for Anna' }, { done: true, citation: [] })

  await expect(outcome).rejects.toThrow(ACCOUNT_CHANGED_MESSAGE)
  expect(deltas).toEqual(['for Anna'])
  await (await backend.waitForRequest(STREAM)).closed
})
