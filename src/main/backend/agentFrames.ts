import { AGENT_STREAM_FRAME_KEYS, agentStreamFrameSchema } from '@kelo/validation'
import { readJsonObject } from '../../shared/json.ts'

export const STREAM_INTERRUPTED = 'agent_stream_interrupted'
const DATA_PREFIX = 'data:'
const EVENT_END = /\r?\n\r?\n/
/** Far over any real one; the last frame of an answer repeats the whole of it. */
const MAX_FRAME_CHARS = 4 * 1024 * 1024
/** As far over a whole answer, with a frame around every few letters. */
const MAX_STREAM_BYTES = 16 * 1024 * 1024

/** The frames of an answer stream, each as soon as it is whole. Throws at a broken one. */
export async function* readFrames(chunks: AsyncIterable<Uint8Array>) {
  for await (const event of readEvents(chunks)) {
    const members = readJsonObject(event)
    if (!members) throw new Error(STREAM_INTERRUPTED)
    // A newer service may send kinds of frames that this version does not know.
    if (!AGENT_STREAM_FRAME_KEYS.some((key) => key in members)) continue

    const frame = agentStreamFrameSchema.safeParse(members)
    if (!frame.success) throw new Error(STREAM_INTERRUPTED)
    yield frame.data
  }
}

/** The data of each server-sent event. One whose closing empty line never comes is dropped. */
async function* readEvents(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let unfinished = ''
  let size = 0
  let edge = ''

  for await (const chunk of untilBroken(chunks)) {
    const text = decoder.decode(chunk, { stream: true })
    size += chunk.length
    unfinished += text
    edge += text
    // To search a long event again at each of its pieces would hold the thread for a minute.
    if (EVENT_END.test(edge)) {
      const blocks = unfinished.split(EVENT_END)
      unfinished = blocks.pop() ?? ''
      for (const block of blocks.map((text) => text.trim())) {
        if (block.startsWith(DATA_PREFIX)) yield block.slice(DATA_PREFIX.length).trim()
      }
    }
    if (unfinished.length > MAX_FRAME_CHARS || size > MAX_STREAM_BYTES) {
      throw new Error(STREAM_INTERRUPTED)
    }
    edge = edge.slice(-3)
  }
}

/** To the reader of an answer, a connection that breaks midway is a stream that ends too soon. */
async function* untilBroken(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  try {
    yield* chunks
  } catch (cause) {
    throw new Error(STREAM_INTERRUPTED, { cause })
  }
}
