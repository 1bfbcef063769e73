/*
 * Offers the page the state of the models, their download with its cancel, and a retry for the
 * embedding model, all reporting through one progress callback.
 */
import type { ModelStatus } from '@kelo/shared-types'
import type { ModelManager } from '../../models/modelManager.ts'
import type { VectorIndexer } from '../../store/vectors/vectorIndexer.ts'
import type { Members } from '../members.ts'

interface ModelDeps {
  models: ModelManager
  /**
   * Narrowed to the one call that a retry needs; the indexer is otherwise left to its own work.
   */
  indexer: Pick<VectorIndexer, 'resetEmbeddingDownloadAttempts'>
  onModelProgress(status: ModelStatus): void
}

export function modelMembers({ models, indexer, onModelProgress }: ModelDeps) {
  return {
    getModelStatus: async () => models.getStatus(),
    startModelDownload: () => models.startDownload(onModelProgress),
    cancelModelDownload: async () => models.cancelDownload(onModelProgress),

    retryEmbeddingDownload() {
      // First, so that the background tries again by itself even if this attempt fails.
      indexer.resetEmbeddingDownloadAttempts()
      return models.retryEmbeddingDownload(onModelProgress)
    },
  } satisfies Members
}
