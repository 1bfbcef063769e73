import { EMBEDDING_DIM } from '@kelo/shared-types'
import type { Workers } from '../../shell/shell.ts'
import type { TextEmbedder } from '../../store/vectors/vectorIndex.ts'
import { JobQueue } from '../../workers/jobQueue.ts'
import type { EmbeddingJob, EmbeddingRequest, EmbeddingResult } from './protocol.ts'

// The current model is symmetric; others want to be told which side a text is on.
const QUERY_PREFIX = ''
const PASSAGE_PREFIX = ''

/** How long a question waits for the model, which goes on loading. */
const PATIENCE_MS = 3000
/** Far longer than the model takes to load from a slow disk. After that its worker hangs. */
const GIVE_UP_MS = 120_000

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
  /** None once a question has waited in vain, until the model answers that one. */
  let patienceMs = PATIENCE_MS

  async function embed(text: string): Promise<Float32Array> {
    if (!model) throw new Error('embedText: configureEmbedding(modelsRoot) was not called')
    const { jobs } = model
    // The next text starts a new worker.
    const giveUp = setTimeout(() => jobs.dispose(), GIVE_UP_MS).unref()
    const { vector } = await jobs
      .enqueue({ message: { kind: 'embed', jobId: jobs.nextId(), text } })
      .finally(() => clearTimeout(giveUp))
    if (vector.length !== EMBEDDING_DIM) {
      throw new Error(`embedText: expected ${EMBEDDING_DIM} dims, got ${vector.length}`)
    }
    return vector
  }

  function embedInTime(text: string): Promise<Float32Array> {
    const late = Promise.withResolvers<never>()
    const timer = setTimeout(() => {
      patienceMs = 0
      late.reject(new Error('embedText: the model is still loading or busy'))
    }, patienceMs).unref()
    const vector = embed(text).finally(() => {
      clearTimeout(timer)
      patienceMs = PATIENCE_MS
    })
    return Promise.race([vector, late.promise])
  }

  return {
    configureEmbedding(root) {
      if (model?.root === root) return
      model?.jobs.dispose()
      model = { root, jobs: createQueue(workers, root) }
    },
    embedQuery: (text) => embedInTime(QUERY_PREFIX + text),
    embedPassage: (text) => embed(PASSAGE_PREFIX + text),
    dispose: () => model?.jobs.dispose(),
  }
}
