import { AGENT_STREAM_FRAME_KEYS, agentStreamFrameSchema } from '@kelo/validation'
import { readJsonObject } from '../../shared/json.ts'

export const STREAM_INTERRUPTED = 'agent_stream_interrupted'
const DATA_PREFIX = 'data:'
/** Far over any real one; the last frame of an answer repeats the whole of it. */
const MAX_FRAME_CHARS = 4 * 1024 * 1024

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

  for await (const chunk of untilBroken(chunks)) {
    const blocks = (unfinished + decoder.decode(chunk, { stream: true })).split(/\r?\n\r?\n/)
    unfinished = blocks.pop() ?? ''
    if (unfinished.length > MAX_FRAME_CHARS) throw new Error(STREAM_INTERRUPTED)
    for (const block of blocks.map((text) => text.trim())) {
      if (block.startsWith(DATA_PREFIX)) yield block.slice(DATA_PREFIX.length).trim()
    }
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
