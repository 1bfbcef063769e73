// The embedding process. Loading the tokenizer takes seconds and running the model a tenth of one,
// all in one piece, which the main process cannot afford.

import { connectToParent } from '../../shell/workerPort.ts'
import { lowerOwnPriority } from '../../workers/priority.ts'
import { errorReply } from '../../workers/replies.ts'
import { type Embedder, loadPipeline } from './loadPipeline.ts'
import type { EmbeddingReply, EmbeddingRequest } from './protocol.ts'

lowerOwnPriority()

const parent = connectToParent()
const reply: (message: EmbeddingReply) => void = parent.post
// Kept while still pending, because the first text arrives before the model has loaded.
let embedder: Promise<Embedder> | undefined

parent.onMessage(async (message) => {
  // Only the main process can write to this port.
  const request = message as EmbeddingRequest
  try {
    if (request.kind === 'init') {
      embedder = loadPipeline(request.root)
      await embedder
    } else if (embedder) {
      const { jobId, text } = request
      reply({ kind: 'embedded', jobId, vector: await (await embedder)(text) })
    }
  } catch (error) {
    reply(errorReply(request, error))
  }
})
