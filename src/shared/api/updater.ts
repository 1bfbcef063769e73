import type { UpdaterStatus } from '@kelo/shared-types'
import type { Subscribe } from '../listeners.ts'

export interface UpdaterBridge {
  getStatus(): Promise<UpdaterStatus>
  /** Resolves at once; `onStatus` tells what comes of it. */
  checkForUpdates(): Promise<void>
  /** Resolves at once; `onStatus` tells what comes of it. */
  downloadUpdate(): Promise<void>
  installUpdate(): Promise<void>
  moveToApplications(): Promise<void>
  setRecordingBusy(busy: boolean): Promise<void>
  setImportBusy(busy: boolean): Promise<void>
  onStatus: Subscribe<[status: UpdaterStatus]>
}
