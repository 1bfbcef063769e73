import { MODEL_STATES, type ModelPhaseStatus, type ModelStatus } from '@kelo/shared-types'
import { createGeneration, type IsCurrent } from '../../../shared/generation.ts'
import { logFailure } from '../lib/errors/logFailure.ts'
import { onWindow, teardownOf } from '../lib/teardown.ts'
import type { ModuleDeps } from './moduleDeps.ts'

const ABSENT: ModelPhaseStatus = { state: 'absent', progress: 0 }
const BEGUN: ModelPhaseStatus = { state: 'downloading', progress: 0 }
const FAILED: ModelPhaseStatus = { state: 'error', progress: 0 }
const DOWNLOAD_FAILED = 'Не удалось скачать модели'

function isModelStatus(payload: Partial<ModelStatus> | null | undefined): boolean {
  return (
    MODEL_STATES.some((state) => state === payload?.state) && typeof payload?.progress === 'number'
  )
}

export type Models = ReturnType<typeof createModels>

/** The status of the local models. An action shows its effect before the main process answers. */
export function createModels({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  const snapshots = createGeneration()
  const status = () => store.get().modelStatus

  function show(modelStatus: ModelStatus): void {
    // Nothing else would offer models that were there before. "Later" is an answer for this run.
    const isNews = modelStatus.lost && !status().lost
    store.set({ modelStatus, modelsChecked: true, ...(isNews && { modelAlertOpen: true }) })
  }

  const showEmbedding = (embedding: ModelPhaseStatus) => show({ ...status(), embedding })

  async function readStatus(isWanted: IsCurrent): Promise<void> {
    const snapshot = await kelo.getModelStatus().catch(logFailure('getModelStatus'))
    if (isWanted()) show(snapshot ?? status())
  }

  function takePush(payload: ModelStatus): void {
    if (!isModelStatus(payload)) {
      console.error('Kelo: unexpected modelProgress payload', payload)
      return
    }
    // A push is always newer than the snapshot that was asked for at the start.
    snapshots.next()
    show(payload)
  }

  function beginModelDownload(): void {
    if (status().state !== 'downloading' && status().state !== 'ready') show(BEGUN)
    kelo.startModelDownload().then(show, (error) => {
      logFailure('startModelDownload')(error)
      show({ ...FAILED, message: DOWNLOAD_FAILED })
    })
  }

  /** The gate of all work that needs the models. Without them it starts the download and says so. */
  function requireModels(): boolean {
    if (store.get().modelsReady) return true
    beginModelDownload()
    store.set({ modelAlertOpen: true })
    return false
  }

  return {
    requireModels,

    /** The same, after a look at whether their files are still there. */
    async requireModelFiles(): Promise<boolean> {
      await readStatus(snapshots.current())
      return requireModels()
    },

    actions: {
      startModelDownload: beginModelDownload,

      cancelModelDownload(): void {
        if (status().state === 'downloading') show(ABSENT)
        else if (status().embedding?.state === 'downloading') showEmbedding(ABSENT)
        kelo.cancelModelDownload().then(show, logFailure('cancelModelDownload'))
      },

      retryEmbeddingDownload(): void {
        if (status().embedding?.state !== 'downloading') showEmbedding(BEGUN)
        kelo.retryEmbeddingDownload().then(show, (error) => {
          logFailure('retryEmbeddingDownload')(error)
          showEmbedding(FAILED)
        })
      },

      closeModelAlert: () => store.set({ modelAlertOpen: false }),
    },

    start() {
      void readStatus(snapshots.current())
      return teardownOf(
        window.keloCapture?.onModelProgress(takePush),
        onWindow('focus', () => void readStatus(snapshots.current())),
        snapshots.next,
      )
    },
  }
}
