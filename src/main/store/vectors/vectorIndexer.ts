// The store writes in synchronous transactions, which cannot wait for an embedding. So writes
// only delete vectors, and this loop makes the missing ones in the background.

const BATCH = 64
const BUSY_INTERVAL_MS = 250
const IDLE_INTERVAL_MS = 30_000
const MAX_DOWNLOAD_ATTEMPTS = 3

export interface VectorIndexTarget {
  vectorSearchEnabled(): boolean
  pendingVectorCount(): number
  /** Resolves to the number of segments handled. */
  indexPendingVectors(limit: number): Promise<number>
}

export interface IndexerModel {
  /** Points the embedder at the folder from which the model is to be read now. */
  configure(): void
  /** Whether that folder holds every file, verified. Asked at each tick, so it hashes nothing. */
  isUsable(): boolean
  /** Whether anyone is downloading the model, the user included. */
  downloadInFlight(): boolean
  /** Verifies the files that are there and fetches the rest. */
  download(): Promise<void>
}

export interface VectorIndexer {
  /** Resolves once no batch is running, so that the database may be closed. Never rejects. */
  stop(): Promise<void>
  /** Gives the loop its unattended downloads back, for when the user asks for a retry. */
  resetEmbeddingDownloadAttempts(): void
}

interface VectorIndexerDeps {
  store: VectorIndexTarget
  model: IndexerModel
}

/** Start one for each run of the application: the limit on downloads is counted here. */
export function startVectorIndexer({ store, model }: VectorIndexerDeps): VectorIndexer {
  let stopped = false
  let timer: NodeJS.Timeout | undefined
  let tickInFlight = Promise.resolve()
  let downloadAttempts = 0

  function arm(gapMs: number) {
    if (stopped) return
    timer = setTimeout(() => {
      tickInFlight = tick()
    }, gapMs).unref()
  }

  async function tick() {
    const handled = await indexBatch().catch((error: unknown) => {
      console.error('Kelo: vector indexer tick failed', error)
      return 0
    })
    // Nothing handled means caught up or failing, and neither is worth a quick repeat.
    arm(handled > 0 ? BUSY_INTERVAL_MS : IDLE_INTERVAL_MS)
  }

  async function indexBatch(): Promise<number> {
    if (store.pendingVectorCount() === 0) return 0
    if (!model.isUsable()) {
      launchDownload()
      return 0
    }
    model.configure()
    return store.indexPendingVectors(BATCH)
  }

  function launchDownload() {
    if (model.downloadInFlight() || downloadAttempts >= MAX_DOWNLOAD_ATTEMPTS) return
    downloadAttempts += 1
    const attempt = `${downloadAttempts}/${MAX_DOWNLOAD_ATTEMPTS}`
    model.download().then(
      () => console.info('Kelo: embedding model ready, vector indexing can proceed'),
      (error) => console.error(`Kelo: embedding model download failed (attempt ${attempt})`, error),
    )
  }

  if (store.vectorSearchEnabled()) {
    // A question asked before the first tick can already use the vectors of earlier runs.
    model.configure()
    arm(IDLE_INTERVAL_MS)
  }

  return {
    stop() {
      stopped = true
      clearTimeout(timer)
      return tickInFlight
    },
    resetEmbeddingDownloadAttempts() {
      downloadAttempts = 0
    },
  }
}
