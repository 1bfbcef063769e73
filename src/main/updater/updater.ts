/*
 * Turns the events of a native updater into a status on a board and lets that status decide which
 * requests go through. An offer leads to `available`, a request to `downloading`, and a finished
 * download to `ready`, where the install part takes over. Shared between the events and the
 * requests are the latest offer, the update pinned for installation and the handle that cancels a
 * download. `createInstall` has to run before `updates.open`, which needs its `rejectInstaller` on
 * Windows.
 */
import type { UpdaterStatus } from '@kelo/shared-types'
import { errorCode } from '../../shared/errors.ts'
import type { NativeUpdaterEvents, NativeUpdates, UpdateInfo } from '../shell/nativeUpdates.ts'
import { createChecks } from './checks.ts'
import { createInstall, type InstallDeps, type PinnedUpdate } from './install.ts'
import { type BusyFlags, createStatusBoard } from './statusBoard.ts'

export interface UpdaterDeps extends InstallDeps {
  updates: NativeUpdates
  isPackaged: boolean
  emit(status: UpdaterStatus): void
}

/** Nothing happens unasked, and nothing is installed but a newer, whole installer. */
const SETTINGS = {
  autoDownload: false,
  autoInstallOnAppQuit: false,
  allowDowngrade: false,
  disableWebInstaller: true,
}

/** macOS runs a quarantined application from a read-only copy, and a disk image is read-only too. */
function runningFromUninstallableLocation(executablePath: string): boolean {
  return executablePath.includes('/AppTranslocation/') || executablePath.startsWith('/Volumes/')
}

/** macOS says so in the message; Windows gives this code when we have rejected its installer. */
function isSignatureError(error: Error): boolean {
  return (
    /code signature/i.test(error.message) || errorCode(error) === 'ERR_UPDATER_INVALID_SIGNATURE'
  )
}

/** Finds updates, downloads and installs one on request, and keeps out of a recording's way. */
export function createUpdater(deps: UpdaterDeps) {
  const { updates, platform, isPackaged } = deps
  const board = createStatusBoard(deps.emit)
  const state = () => board.progress().state
  let latestAvailableInfo: UpdateInfo | null = null
  // Fixed when the download is requested, so a later offer cannot change what gets verified. It
  // has no `filePath` until the download is finished.
  let pinned: PinnedUpdate | null = null
  let downloadCancellation: { cancel(): void } | null = null

  const { rejectInstaller, ...install } = createInstall(deps, {
    board,
    pinned: () => pinned,
    // `native` is assigned further down, so this may be called only after `updates.open` has
    // returned. `pinned` is passed as a function because it changes.
    quitAndInstall: () => native.quitAndInstall(),
  })

  function showProgress(percent: number): void {
    // Progress comes as a bare percentage, so the version is carried over from the current status.
    const { version } = board.progress()
    board.set({
      state: 'downloading',
      ...(version && { version }),
      progressPct: Math.round(percent),
    })
  }

  function showOffer({ version }: UpdateInfo): void {
    const isStuck =
      platform === 'darwin' && runningFromUninstallableLocation(updates.executablePath)
    board.set({ state: isStuck ? 'blocked' : 'available', version })
  }

  function onFailed(error: Error): void {
    // Comes first and for any failure: a hand-over that stayed pending would keep later installs
    // from starting.
    install.markNativeInstallSettled()
    const errorKind = isSignatureError(error) ? 'signature' : 'other'
    // Only a check that failed for an ordinary reason falls back to the offer already known. A
    // signature error is shown even then.
    if (state() === 'checking' && errorKind === 'other' && latestAvailableInfo) {
      console.error('Kelo: update check failed', error)
      showOffer(latestAvailableInfo)
    } else {
      console.error('Kelo: updater error', error)
      downloadCancellation = null
      board.set({ state: 'error', errorKind })
    }
  }

  const events: NativeUpdaterEvents = {
    checking: () => board.set({ state: 'checking' }),
    notAvailable() {
      // Forgotten, so that a later failed check shows its error instead of reviving a withdrawn
      // offer.
      latestAvailableInfo = null
      board.set({ state: 'idle' })
    },
    available(info) {
      latestAvailableInfo = info
      showOffer(info)
    },
    progress: showProgress,
    downloaded({ version, downloadedFile }) {
      downloadCancellation = null
      // Stays null if no download was requested, and an install on Windows then refuses the file.
      pinned &&= { info: pinned.info, filePath: downloadedFile }
      board.set({ state: 'ready', version })
    },
    cancelled() {
      downloadCancellation = null
      const { version } = board.progress()
      if (version) board.set({ state: 'available', version })
    },
    failed: onFailed,
  }

  const native = updates.open({
    settings: SETTINGS,
    events,
    ...(platform === 'win32' && { rejectInstaller }),
  })

  function setBusy(changes: Partial<BusyFlags>): void {
    // Only a flag being set cancels; clearing one does not. The `cancelled` event then restores
    // the offer.
    if (changes.recordingBusy || changes.importBusy) downloadCancellation?.cancel()
    board.setBusy(changes)
  }

  return {
    ...createChecks({ native, isPackaged, state }),
    ...install,
    getStatus: board.status,
    setRecordingBusy: (recordingBusy: boolean) => setBusy({ recordingBusy }),
    setImportBusy: (importBusy: boolean) => setBusy({ importBusy }),
    // Takes the path of any other failure, so the pending hand-over is settled too.
    giveUpNativeInstall: () => onFailed(new Error('the native updater took too long')),
    clearAllBusy: () => setBusy({ recordingBusy: false, importBusy: false }),

    downloadUpdate(): void {
      // The state is tested first, so `refuses` is asked only about a download that could
      // otherwise start.
      if (state() !== 'available' || board.refuses('downloadUpdate')) return
      // At once, so that a second request before the first progress finds nothing to start.
      showProgress(0)
      pinned = latestAvailableInfo && { info: latestAvailableInfo }
      downloadCancellation = native.download()
    },

    moveToApplications(): void {
      if (state() !== 'blocked' || board.refuses('moveToApplications')) return
      // A failed move leaves the status at `blocked`, so it can be requested again.
      try {
        updates.moveToApplications()
      } catch (error) {
        console.error('Kelo: moveToApplicationsFolder failed', error)
      }
    },

    /** Acts as if this had been downloaded. It is verified like any other download. */
    forceReadyForSimulation(update: Required<PinnedUpdate>): void {
      pinned = update
      board.set({ state: 'ready', version: update.info.version })
    },
  }
}

export type Updater = ReturnType<typeof createUpdater>
