import { downloadFile } from '../download/downloadFile.ts'
import { DownloadError } from '../download/failures.ts'
import { type ByteProgress, installFiles } from '../download/installFiles.ts'
import type { DownloadSource } from '../download/request.ts'
import type { Manifest } from '../manifest.ts'
import { digestsVerified, fileVerified, manifestComplete, verifyAndRepairRoot } from '../verify.ts'

interface EmbeddingModelOpts {
  /** Where downloads land. */
  modelsDir: string
  /** Read instead of `modelsDir` while it holds the whole model. */
  overrideDir?: string
  source: DownloadSource
  manifest: Manifest
}

/**
 * Fetches, verifies and locates the embedding model. The user's download and the background
 * indexer share one instance, and so one download.
 */
export class EmbeddingModelManager {
  private readonly opts: EmbeddingModelOpts
  private inFlight: { promise: Promise<void>; signal?: AbortSignal } | undefined
  /** Roots that passed a sweep but can hold no marker: read-only, or only partly pinned. */
  private readonly sweptWithoutMarker = new Set<string>()

  constructor(opts: EmbeddingModelOpts) {
    this.opts = opts
  }

  resolveEmbeddingRoot(): string {
    const { overrideDir, modelsDir, manifest } = this.opts
    return overrideDir && manifestComplete(overrideDir, manifest) ? overrideDir : modelsDir
  }

  /** Every file has its size. Nothing is hashed. */
  embeddingModelReady(): boolean {
    return manifestComplete(this.resolveEmbeddingRoot(), this.opts.manifest)
  }

  /** Ready, and every pinned digest has been checked. Nothing is hashed. */
  embeddingModelUsable(): boolean {
    const root = this.resolveEmbeddingRoot()
    const { manifest } = this.opts
    const verified =
      manifest.files.every(({ sha256 }) => sha256 === null) ||
      this.sweptWithoutMarker.has(root) ||
      digestsVerified(root, manifest)
    return verified && manifestComplete(root, manifest)
  }

  embeddingDownloadInFlight(): boolean {
    return this.inFlight !== undefined
  }

  /**
   * Resolves once the model is usable. A caller who finds a download running joins it, hears no
   * progress and cannot cancel it.
   */
  ensureEmbeddingModelOnce(onProgress?: ByteProgress, signal?: AbortSignal): Promise<void> {
    const previous = this.inFlight
    if (previous && !previous.signal?.aborted) return previous.promise

    // A cancelled run still owns its ".part" file until it has settled.
    const promise = Promise.allSettled([previous?.promise])
      .then(() => this.ensureEmbeddingModel(onProgress, signal))
      .finally(() => {
        if (this.inFlight?.promise === promise) this.inFlight = undefined
      })
    this.inFlight = { promise, signal }
    return promise
  }

  private async ensureEmbeddingModel(onProgress?: ByteProgress, signal?: AbortSignal) {
    const { modelsDir: root, source, manifest } = this.opts
    const readRoot = this.resolveEmbeddingRoot()
    // No download would ever verify the override folder, though it is the one that is read.
    if (readRoot !== root && !this.embeddingModelUsable()) await this.sweep(readRoot)
    if (this.embeddingModelUsable()) return

    await installFiles({
      source,
      root,
      files: manifest.files,
      canKeep: (file) => fileVerified(root, file),
      download: downloadFile,
      onProgress,
      signal,
    })
    if (!manifestComplete(root, manifest)) {
      throw new Error(
        'Embedding model files missing after download — asset layout may have changed.',
      )
    }
    const removed = await this.sweep(root)
    if (removed.length > 0) {
      const message = `Embedding model files failed SHA-256 verification: ${removed.join(', ')}`
      throw new DownloadError('MODEL_CHECKSUM', message)
    }
  }

  private async sweep(root: string): Promise<string[]> {
    const removed = await verifyAndRepairRoot(root, this.opts.manifest)
    if (removed.length === 0 && !digestsVerified(root, this.opts.manifest)) {
      this.sweptWithoutMarker.add(root)
    }
    return removed
  }
}
