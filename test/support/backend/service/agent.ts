import { PassThrough } from 'node:stream'
import type { ModelDescriptor } from '@kelo/shared-types'
import { agentRequestSchema } from '@kelo/validation'
import { type BackendRequest, bodyOf, type Handler, Refusal, type Reply, reply } from '../http.ts'
import {
  asFrames,
  asWholeReply,
  defaultReply,
  encodeFrame,
  type Frame,
  type ScriptedReply,
} from './agentReplies.ts'
import type { Sessions } from './sessions.ts'

/** An answer stream that the test writes by hand. It stalls for as long as the test does. */
interface LiveStream {
  send(...frames: Frame[]): void
  end(): void
  /** Breaks the connection once what was sent has gone out. */
  reset(): void
}

const RESET = Symbol('reset')

export function createAgent({ authenticate }: Sessions) {
  const script: (ScriptedReply | { stream: Reply['body'] })[] = []
  const models: ModelDescriptor[] = [
    {
      id: 'swift',
      label: 'Swift',
      contextWindow: 128_000,
      maxOutputTokens: 4096,
      costMultiplier: 1,
    },
    { id: 'deep', label: 'Deep', contextWindow: 200_000, maxOutputTokens: 8192, costMultiplier: 3 },
  ]

  function answer(incoming: BackendRequest, format: (scripted: ScriptedReply) => Reply): Reply {
    const account = authenticate(incoming)
    const request = bodyOf(incoming, agentRequestSchema)
    if (!account.hasCloudConsent) throw new Refusal(403, 'consent_required')
    if (request.model && !models.some(({ id }) => id === request.model)) {
      throw new Refusal(400, 'model_not_allowed')
    }
    const next = script.shift() ?? defaultReply(request, account)
    return 'stream' in next ? eventStream(next.stream) : format(next)
  }

  return {
    routes: {
      'GET /models'(request) {
        authenticate(request)
        return reply(200, models)
      },
      'POST /agent': (request) => answer(request, asWholeReply),
      'POST /agent/stream': (request) =>
        answer(request, (scripted) => eventStream(asFrames(scripted).map(encodeFrame))),
    } satisfies Record<string, Handler>,

    /** Each call queues replies for the coming agent requests, streamed or not, one for each. */
    control: {
      /** The models on offer, the default one first. A test may change the list. */
      models,
      reply: (...replies: ScriptedReply[]) => void script.push(...replies),
      /** A stream of exactly these frames. */
      frames: (...frames: Frame[]) => void script.push({ stream: frames.map(encodeFrame) }),

      live(): LiveStream {
        const { stream, ...live } = createLiveStream()
        script.push({ stream })
        return live
      },
    },
  }
}

function eventStream(body: Reply['body']): Reply {
  return { status: 200, headers: { 'content-type': 'text/event-stream' }, body }
}

function createLiveStream(): LiveStream & { stream: Reply['body'] } {
  const frames = new PassThrough({ objectMode: true })

  async function* encoded() {
    for await (const frame of frames) {
      if (frame === RESET) throw new Error('reset on purpose')
      yield encodeFrame(frame)
    }
  }

  return {
    stream: encoded(),
    send(...sent) {
      for (const frame of sent) frames.write(frame)
    },
    end: () => void frames.end(),
    reset: () => void frames.end(RESET),
  }
}
