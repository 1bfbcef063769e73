/*
 * Wires the on-device models together. Pins become manifests, which feed one manager for the
 * required models and one for the embedding model. The user's download and the indexer both reach
 * that single embedding manager, so they share its one run.
 */
import type { Workers } from '../shell/shell.ts'
import type { IndexerModel } from '../store/vectors/vectorIndexer.ts'
import { EmbeddingModelManager } from './embedding/embeddingModelManager.ts'
import { createTextEmbedder, type LocalEmbedder } from './embedding/embedText.ts'
import { buildManifests } from './manifest.ts'
import { ModelManager, type ModelManagerOpts } from './modelManager.ts'
import { builtInPins, readPinsFile } from './pins.ts'
import type { ModelSettings } from './settings.ts'

interface LocalModelsDeps
  extends Pick<ModelManagerOpts, 'modelsDir' | 'onFailure' | 'onBackgroundStatus'> {
  settings: ModelSettings
  /** One of them runs the embedding model. */
  workers: Workers
}

export interface LocalModels {
  manager: ModelManager
  /** For the store's search by meaning. */
  embedder: LocalEmbedder
  /** For `startVectorIndexer`, which also tells the embedder where its model is. */
  indexerModel: IndexerModel
}

/** Everything about the on-device models, put together. Make one for each models folder. */
export function createLocalModels({ settings, workers, ...deps }: LocalModelsDeps): LocalModels {
  const { modelsBase, overrideDir, pinsFile } = settings
  const source = { base: modelsBase }
  // With no pins file set, or when reading it yields nothing, the built-in pins apply.
  const pins = (pinsFile && readPinsFile(pinsFile)) || builtInPins()
  const manifests = buildManifests(modelsBase, pins)

  const embeddingModel = new EmbeddingModelManager({
    modelsDir: deps.modelsDir,
    overrideDir,
    source,
    manifest: manifests.embedding,
  })
  const manager = new ModelManager({
    ...deps,
    devFallbackDirs: overrideDir ? [overrideDir] : [],
    source,
    manifests,
    ensureEmbedding: (onProgress, signal) =>
      embeddingModel.ensureEmbeddingModelOnce(onProgress, signal),
    embeddingReady: () => embeddingModel.embeddingModelReady(),
  })
  const embedder = createTextEmbedder(workers)

  return {
    manager,
    embedder,
    indexerModel: {
      // The root is worked out at each call, because it moves between the override folder and
      // `modelsDir` as files come and go.
      configure: () => embedder.configureEmbedding(embeddingModel.resolveEmbeddingRoot()),
      isUsable: () => embeddingModel.embeddingModelUsable(),
      downloadInFlight: () => embeddingModel.embeddingDownloadInFlight(),
      // No signal is passed, so a run that the indexer starts cannot be cancelled, not even by a
      // user's download that joins it.
      download: () => embeddingModel.ensureEmbeddingModelOnce(),
    },
  }
}
