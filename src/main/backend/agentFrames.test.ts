/*
 * Feeds byte chunks to the frame reader through a Node stream and compares the frames that come
 * out, or expects the one error for a stream that cannot be used.
 */
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { readFrames } from './agentFrames.ts'

const framesOf = (...reads: Uint8Array[]) => Array.fromAsync(readFrames(Readable.from(reads)))

test.each(['\n', '\r\n'])('reads the same frames wherever a stream is split (%j)', async (end) => {
  const events = [
    ': keep-alive',
    'data: {"delta":"Привет 👋"}',
    'data: {"progress":{"stage":"thinking"}}',
    'event: ping',
    'data:{"delta":"!","done":true,"future":1}',
    'data: {"done":true,"citation":[]}',
  ]
  // The last event has a single line end after it, so it is never closed and must not show up
  // among the frames.
  const text = `${events.join(end + end)}${end}${end}data: {"delta":"never finished"}${end}`
  const bytes = Buffer.from(text)

  // Some cuts fall inside the four bytes of the emoji or between \r and \n, and at both ends one
  // chunk is empty.
  for (let at = 0; at <= bytes.length; at += 1) {
    expect(await framesOf(bytes.subarray(0, at), bytes.subarray(at))).toEqual([
      { delta: 'Привет 👋' },
      { delta: '!' },
      { done: true, citation: [] },
    ])
  }
})

test.each([
  '{not json',
  'null',
  '[{"delta":"a"}]',
  '{"done":true,"citation":null}',
  '{"delta":"a"}\nid: 7',
])('takes %j for a broken stream', async (data) => {
  // In the last case the "id" line stays in the text after the prefix, which is then no JSON.
  await expect(framesOf(Buffer.from(`data: ${data}\n\n`))).rejects.toThrow(
    'agent_stream_interrupted',
  )
})

test.each([
  ['a frame', 'a'.repeat(1000)],
  ['an answer', `data: {"delta":"${'a'.repeat(50_000)}"}\n\n`],
])('gives up %s that never ends', async (_, piece) => {
  // Without an empty line, 1000 characters at a time pass the 4 MiB limit of a frame at the 4195th
  // piece. Whole events leave nothing unfinished, so there the count of the stream's bytes has to
  // end it.
  function* flood() {
    yield Buffer.from('data: {}\n\n')
    for (;;) yield Buffer.from(piece)
  }
  await expect(Array.fromAsync(readFrames(Readable.from(flood())))).rejects.toThrow(
    'agent_stream_interrupted',
  )
})
