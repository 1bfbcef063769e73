import type { UpdaterStatus } from '@kelo/shared-types'
import type { SomeHandlers } from './handlers.ts'

export interface UpdaterControls {
  getStatus(): UpdaterStatus
  /** Not awaited: it reports its outcome, a failure included, through the status. */
  checkForUpdates(): void
  /** Not awaited either. */
  downloadUpdate(): void
  installUpdate(): void | Promise<void>
  moveToApplications(): void | Promise<void>
  setRecordingBusy(busy: boolean): void
  setImportBusy(busy: boolean): void
}

/** The page calls these whether or not this run has an updater, so none of them refuses. */
export function updaterHandlers(updater: UpdaterControls | undefined) {
  return {
    'kelo:getUpdaterStatus': () => updater?.getStatus() ?? { state: 'idle' },
    'kelo:checkForUpdates': () => void updater?.checkForUpdates(),
    'kelo:downloadUpdate': () => void updater?.downloadUpdate(),
    'kelo:installUpdate': () => updater?.installUpdate(),
    'kelo:moveToApplications': () => updater?.moveToApplications(),
    'kelo:setRecordingBusy': (busy) => updater?.setRecordingBusy(busy === true),
    'kelo:setImportBusy': (busy) => updater?.setImportBusy(busy === true),
  } satisfies SomeHandlers
}
