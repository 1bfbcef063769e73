import {
  createPendingCalls,
  HOST_GONE,
  HOST_GONE_EVENT,
  HOST_PATHS,
  type HostMessage,
  type PageMessage,
  type PagePrompts,
} from '../../src/shared/browserHost/protocol.ts'
import { decodeFrame, encodeFrame } from '../../src/shared/browserHost/wire.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { createListeners } from '../../src/shared/listeners.ts'

const PARCEL_BYTES = 1024 * 1024

/**
 * A browser's socket takes seconds for an hour's tracks, which HTTP carries in a fraction of that.
 * Gives what the socket is to send in the frame's place.
 */
async function sendAhead(frame: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const name = crypto.randomUUID()
  const arrived = await fetch(HOST_PATHS.parcel + name, {
    method: 'PUT',
    body: new Blob([frame]),
  }).then(
    ({ ok }) => ok,
    // The slow way still works.
    () => false,
  )
  return arrived ? encodeFrame({ kind: 'parcel', name } satisfies PageMessage) : frame
}

/** The page's end of the socket to the browser host. */
export function connectToHost(prompts: PagePrompts) {
  const socket = new WebSocket(HOST_PATHS.socket)
  socket.binaryType = 'arraybuffer'
  const requests = createPendingCalls()
  const pushes = createListeners<[channel: string, payload: unknown]>()
  let outbox: Promise<unknown> = new Promise((resolve) => socket.addEventListener('open', resolve))

  function post(message: PageMessage): void {
    // Encoded now, as Electron copies a payload at the call.
    const frame = encodeFrame(message)
    outbox = outbox.then(async () =>
      socket.send(frame.length < PARCEL_BYTES ? frame : await sendAhead(frame)),
    )
  }

  async function answerPrompt(id: number, name: keyof PagePrompts, argument: unknown) {
    // The host calls `PagePrompts`, so the argument has the type of that name.
    const outcome = await prompts[name](argument as never).then(
      (value) => ({ value }),
      (error: unknown) => ({ error: errorMessage(error) }),
    )
    post({ kind: 'answer', id, outcome })
  }

  socket.addEventListener('message', ({ data }) => {
    const message = decodeFrame(new Uint8Array(data)) as HostMessage
    if (message.kind === 'answer') requests.settle(message.id, message.outcome)
    else if (message.kind === 'push') pushes.emit(message.channel, message.payload)
    else void answerPrompt(message.id, message.name, message.argument)
  })
  socket.addEventListener('close', () => {
    requests.failAll(HOST_GONE)
    window.dispatchEvent(new Event(HOST_GONE_EVENT))
  })

  return {
    post,
    onPush: pushes.add,

    request(channel: string, payload: unknown): Promise<unknown> {
      return requests.start((id) => {
        if (socket.readyState > WebSocket.OPEN) throw new Error(HOST_GONE)
        post({ kind: 'request', id, channel, payload })
      })
    },

    /** Keeps every later message back until `work` has settled. */
    holdUntil(work: Promise<unknown>): void {
      outbox = Promise.allSettled([outbox, work])
    },
  }
}
