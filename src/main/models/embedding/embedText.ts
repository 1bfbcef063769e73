import { EMBEDDING_DIM } from '@kelo/shared-types'
import type { TextEmbedder } from '../../store/vectors/vectorIndex.ts'
import { type Embedder, loadPipeline } from './loadPipeline.ts'

// The current model is symmetric; others want to be told which side a text is on.
const QUERY_PREFIX = ''
const PASSAGE_PREFIX = ''

interface LocalEmbedder extends TextEmbedder {
  /** Names the models root. The model loads with the first text, and anew if the root changes. */
  configureEmbedding(root: string): void
}

type EmbedderFactory = (root: string) => Promise<Embedder>

export function createTextEmbedder(load: EmbedderFactory = loadPipeline): LocalEmbedder {
  let configured: { root: string; loading?: Promise<Embedder> } | undefined

  function getEmbedder(): Promise<Embedder> {
    const model = configured
    if (!model) throw new Error('embedText: configureEmbedding(modelsRoot) was not called')
    model.loading ??= load(model.root).catch((error) => {
      model.loading = undefined
      throw error
    })
    return model.loading
  }

  async function embed(text: string): Promise<Float32Array> {
    const embedder = await getEmbedder()
    const vector = await embedder(text)
    if (vector.length !== EMBEDDING_DIM) {
      throw new Error(`embedText: expected ${EMBEDDING_DIM} dims, got ${vector.length}`)
    }
    return vector
  }

  return {
    configureEmbedding(root) {
      if (configured?.root !== root) configured = { root }
    },
    embedQuery: (text) => embed(QUERY_PREFIX + text),
    embedPassage: (text) => embed(PASSAGE_PREFIX + text),
  }
}
