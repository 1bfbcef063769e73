import { EMBEDDING_DIM } from '@kelo/shared-types'
import type { Workers } from '../../shell/shell.ts'
import type { TextEmbedder } from '../../store/vectors/vectorIndex.ts'
import { JobQueue } from '../../workers/jobQueue.ts'
import type { EmbeddingJob, EmbeddingRequest, EmbeddingResult } from './protocol.ts'

// The current model is symmetric; others want to be told which side a text is on.
const QUERY_PREFIX = ''
const PASSAGE_PREFIX = ''

/** Enough to load the model from a slow disk. A question waits no longer for a worker that hangs. */
const PATIENCE_MS = 20_000

export interface LocalEmbedder extends TextEmbedder {
  /** Names the models root. The model loads with the first text, and anew if the root changes. */
  configureEmbedding(root: string): void
  /** Ends the worker, if there is one. A later text starts a new one. */
  dispose(): void
}

function createQueue(workers: Workers, root: string) {
  return new JobQueue<EmbeddingJob, EmbeddingResult>({
    startWorker: () => workers.start('embeddingWorker'),
    init: { kind: 'init', root } satisfies EmbeddingRequest,
    internalIdPrefix: 'embed-',
    cancelError: () => new Error('embedText: cancelled'),
    crashMessage: 'embedText: the worker exited unexpectedly',
  })
}

export function createTextEmbedder(workers: Workers): LocalEmbedder {
  let model: { root: string; jobs: JobQueue<EmbeddingJob, EmbeddingResult> } | undefined

  async function embed(text: string): Promise<Float32Array> {
    if (!model) throw new Error('embedText: configureEmbedding(modelsRoot) was not called')
    const { jobs } = model
    const jobId = jobs.nextId()
    const giveUp = () => jobs.cancel(({ message }) => message.jobId === jobId)
    const patience = setTimeout(giveUp, PATIENCE_MS).unref()
    const { vector } = await jobs
      .enqueue({ message: { kind: 'embed', jobId, text } })
      .finally(() => clearTimeout(patience))
    if (vector.length !== EMBEDDING_DIM) {
      throw new Error(`embedText: expected ${EMBEDDING_DIM} dims, got ${vector.length}`)
    }
    return vector
  }

  return {
    configureEmbedding(root) {
      if (model?.root === root) return
      model?.jobs.dispose()
      model = { root, jobs: createQueue(workers, root) }
    },
    embedQuery: (text) => embed(QUERY_PREFIX + text),
    embedPassage: (text) => embed(PASSAGE_PREFIX + text),
    dispose: () => model?.jobs.dispose(),
  }
}
