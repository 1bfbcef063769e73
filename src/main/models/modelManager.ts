import type { ModelDownloadFailureReason, ModelPhaseStatus, ModelStatus } from '@kelo/shared-types'
import { cleanupObsoleteFiles } from './cleanup.ts'
import { downloadFailureReason, friendlyDownloadError } from './download/failures.ts'
import type { ByteProgress } from './download/installFiles.ts'
import type { DownloadSource } from './download/request.ts'
import { type ModelPaths, modelPaths } from './layout.ts'
import { downloadRequiredModels, modelsReady, type RequiredManifests } from './requiredModels.ts'
import { manifestComplete, sweepOnce, verifyAndRepairRoot } from './verify.ts'

type StatusSink = (status: ModelStatus) => void
type Sweep = typeof sweepOnce

export interface ModelManagerOpts {
  /** Where downloads land. */
  modelsDir: string
  /** Folders that may hold ready models; they are tried before `modelsDir`. */
  devFallbackDirs?: readonly string[]
  source: DownloadSource
  manifests: RequiredManifests
  /** May join a download that someone else started, which the signal then does not stop. */
  ensureEmbedding(onProgress: ByteProgress, signal: AbortSignal): Promise<void>
  /** Asked on every status read, so it must be cheap. */
  embeddingReady(): boolean
  /** Hears of each failed download of the required models; a cancel is no failure. */
  onFailure?(reason: ModelDownloadFailureReason): void
  /** Lets the manager complete an existing install by itself, and hears how that goes. */
  onBackgroundStatus?: StatusSink
}

const ABSENT = { state: 'absent', progress: 0 } as const
const LOST = { ...ABSENT, lost: true } as const
const READY = { state: 'ready', progress: 100 } as const

function downloading(received = 0, total = 0): ModelPhaseStatus {
  const progress = total > 0 ? Math.min(99, Math.round((received * 100) / total)) : 0
  return { state: 'downloading', progress }
}

function failed(error: unknown, source: DownloadSource): ModelPhaseStatus {
  return { state: 'error', progress: 0, message: friendlyDownloadError(error, source) }
}

/**
 * Owns the status of the on-device models. A download has two phases: the required models, whose
 * end is "ready", and then the embedding model, which never moves the status off "ready".
 */
export class ModelManager {
  /** Settles when the installed files are swept and tidied, and the install completed if need be. */
  readonly startedUp: Promise<void>

  private readonly opts: ModelManagerOpts
  private required: Omit<ModelStatus, 'embedding'>
  private embedding: ModelPhaseStatus | undefined
  /** Cancels the latest run, of either phase. */
  private abort: AbortController | undefined
  /** The latest run of the required phase until it has settled, which can be well after a cancel. */
  private requiredRun: { signal: AbortSignal; settled: Promise<unknown> } | undefined
  private autoBlocked = false

  constructor(opts: ModelManagerOpts) {
    this.opts = opts
    const root = this.resolveReadyRoot()
    this.required = root === undefined ? ABSENT : READY
    this.startedUp = this.checkInstall(root, sweepOnce)
  }

  /** For a worker that could not use its model, which may have been damaged since it was verified. */
  readonly recheck = () => void this.checkInstall(this.resolveReadyRoot(), verifyAndRepairRoot)

  getStatus(): ModelStatus {
    // The files may go while Kelo runs, and come back, as with their drive.
    if (this.requiredRun === undefined) {
      const isReady = this.resolveReadyRoot() !== undefined
      if (isReady !== (this.required.state === 'ready')) {
        this.setRequired(isReady ? READY : LOST, this.opts.onBackgroundStatus)
      }
    }
    const idle = this.embedding === undefined || this.embedding.state === 'absent'
    const embedding = idle && this.opts.embeddingReady() ? READY : this.embedding
    return { ...this.required, ...(embedding && { embedding: { ...embedding } }) }
  }

  /** Null unless the models are ready and their files still there. */
  resolvePaths(): ModelPaths | null {
    const root = this.getStatus().state === 'ready' ? this.resolveReadyRoot() : undefined
    return root === undefined ? null : modelPaths(root)
  }

  /** Resolves after both phases. A failure shows in the status and is no rejection. */
  async startDownload(sink?: StatusSink): Promise<ModelStatus> {
    if (this.isDownloading()) return this.getStatus()
    void cleanupObsoleteFiles(this.opts.modelsDir)

    // A cancelled run that is still hashing may yet delete files that look complete now.
    if (this.requiredRun === undefined && this.resolveReadyRoot() !== undefined) {
      this.setRequired(READY, sink)
    } else if (!(await this.downloadRequiredPhase(sink))) {
      return this.getStatus()
    }
    return this.retryEmbeddingDownload(sink)
  }

  /** Runs the embedding phase alone. */
  async retryEmbeddingDownload(sink?: StatusSink): Promise<ModelStatus> {
    if (!this.isDownloading()) await this.downloadEmbeddingPhase(sink)
    return this.getStatus()
  }

  cancelDownload(sink?: StatusSink): ModelStatus {
    if (this.required.state === 'downloading') {
      this.autoBlocked = true
      this.abort?.abort()
      this.setRequired(ABSENT, sink)
    } else if (this.embedding?.state === 'downloading') {
      this.abort?.abort()
      this.setEmbedding(ABSENT, sink)
    }
    return this.getStatus()
  }

  private async checkInstall(readyRoot: string | undefined, sweep: Sweep): Promise<void> {
    const { modelsDir, onBackgroundStatus } = this.opts
    await Promise.all([
      readyRoot && this.sweepInstalledRoot(readyRoot, sweep),
      cleanupObsoleteFiles(modelsDir),
    ])

    // A fresh install downloads nothing until the user asks.
    const incomplete = this.required.state === 'absent' && this.asrReady()
    if (onBackgroundStatus && incomplete && !this.autoBlocked) {
      await this.startDownload(onBackgroundStatus).catch((error) =>
        console.error('Kelo: background model download failed', error),
      )
    }
  }

  private async sweepInstalledRoot(root: string, sweep: Sweep): Promise<void> {
    for (const manifest of [this.opts.manifests.asr, this.opts.manifests.diar]) {
      try {
        const removed = await sweep(root, manifest)
        if (removed.length === 0) continue
        console.error(
          `Kelo: model file(s) failed SHA-256 verification and were removed: ${removed.join(', ')}`,
        )
        if (this.required.state === 'downloading') continue
        // Without its speech model the install is not completed by itself, so nothing else would tell.
        this.setRequired(LOST, this.asrReady() ? undefined : this.opts.onBackgroundStatus)
      } catch (error) {
        // No marker was written, so the next start sweeps again.
        console.error('Kelo: model digest sweep failed', error)
      }
    }
  }

  /** Tells whether the phase ended "ready". */
  private async downloadRequiredPhase(sink: StatusSink | undefined): Promise<boolean> {
    const { modelsDir: root, source, manifests } = this.opts
    const signal = this.beginRun()
    const updating = this.asrReady() ? { updating: true } : {}
    const onProgress: ByteProgress = (received, total) => {
      const next = downloading(received, total)
      if (signal.aborted || next.progress === this.required.progress) return
      this.setRequired({ ...next, ...updating }, sink)
    }

    // Two runs at once would write the same ".part" file.
    const work = Promise.resolve(this.requiredRun?.settled).then(() =>
      downloadRequiredModels({ source, manifests, root, onProgress, signal }),
    )
    this.requiredRun = { signal, settled: Promise.allSettled([work]) }
    this.setRequired({ ...downloading(), ...updating }, sink)

    const [outcome] = await Promise.allSettled([work])
    if (this.requiredRun?.signal !== signal) return false
    this.requiredRun = undefined

    // The cancel may have had no sink, so this run's own sink hears of it here.
    if (signal.aborted) this.setRequired(ABSENT, sink)
    else if (outcome.status === 'rejected') this.failRequired(outcome.reason, sink)
    else this.setRequired(READY, sink)
    return !signal.aborted && outcome.status === 'fulfilled'
  }

  private failRequired(error: unknown, sink: StatusSink | undefined): void {
    this.autoBlocked = true
    console.error('Kelo: model download failed', error)
    this.setRequired(failed(error, this.opts.source), sink)
    try {
      this.opts.onFailure?.(downloadFailureReason(error))
    } catch (reportError) {
      // The user already sees the failure; only its statistic is lost.
      console.error('Kelo: model download failure report failed', reportError)
    }
  }

  /** A joined download outlives a cancel, so a cancelled run falls silent whatever it does next. */
  private async downloadEmbeddingPhase(sink: StatusSink | undefined): Promise<void> {
    const signal = this.beginRun()
    const onProgress: ByteProgress = (received, total) => {
      const next = downloading(received, total)
      if (signal.aborted || next.progress === this.embedding?.progress) return
      this.setEmbedding(next, sink)
    }

    this.setEmbedding(downloading(), sink)
    try {
      await this.opts.ensureEmbedding(onProgress, signal)
      if (!signal.aborted) this.setEmbedding(READY, sink)
    } catch (error) {
      if (signal.aborted) return
      console.error('Kelo: embedding model download failed', error)
      this.setEmbedding(failed(error, this.opts.source), sink)
    }
  }

  private beginRun(): AbortSignal {
    this.abort = new AbortController()
    return this.abort.signal
  }

  private isDownloading(): boolean {
    return this.required.state === 'downloading' || this.embedding?.state === 'downloading'
  }

  private asrReady(): boolean {
    return manifestComplete(this.opts.modelsDir, this.opts.manifests.asr)
  }

  private resolveReadyRoot(): string | undefined {
    const { devFallbackDirs = [], modelsDir, manifests } = this.opts
    return [...devFallbackDirs, modelsDir].find((root) => modelsReady(root, manifests))
  }

  private setRequired(status: Omit<ModelStatus, 'embedding'>, sink?: StatusSink): void {
    this.required = status
    sink?.(this.getStatus())
  }

  private setEmbedding(status: ModelPhaseStatus, sink?: StatusSink): void {
    this.embedding = status
    sink?.(this.getStatus())
  }
}
