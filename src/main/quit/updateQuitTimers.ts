import { MINUTE_MS } from '../../shared/time.ts'

const UPDATE_QUIT_UNWIND_MS = 2000
const UPDATE_QUIT_WATCHDOG_MS = 8000
const UPDATE_UNPACKING_LIMIT_MS = 10 * MINUTE_MS

export interface UpdateQuitTimersDeps {
  platform: NodeJS.Platform
  /** Must not throw. */
  cleanupTempRecordings(): void
  /** Takes back what the preparation of the install has latched. */
  onRollback(): void
  exitProcess(): void
  isNativeInstallPending(): boolean
  /** The native updater has had its time, and is taken to have failed. */
  giveUpNativeInstall(): void
}

/**
 * Nothing tells a hand-over that works from one that did nothing or stalled. The unwind restores
 * the application in the first case, and the watchdog ends the process in the second.
 */
export function createUpdateQuitTimers(deps: UpdateQuitTimersDeps) {
  let unwind: NodeJS.Timeout | undefined
  let watchdog: NodeJS.Timeout | undefined
  let quitEventObserved = false

  function clearAll(): void {
    clearInterval(unwind)
    clearTimeout(watchdog)
  }

  function rollBack(): void {
    clearAll()
    deps.cleanupTempRecordings()
    deps.onRollback()
  }

  /** macOS copies, unpacks and verifies the update before it quits anything, or reports a failure. */
  function startUnwind(): void {
    const armedAt = performance.now()
    unwind = setInterval(() => {
      const waitedMs = performance.now() - armedAt
      if (deps.isNativeInstallPending()) {
        if (waitedMs < UPDATE_UNPACKING_LIMIT_MS) return
        deps.giveUpNativeInstall()
      }
      console.error(
        `Kelo: update-quit unwound after ${Math.round(waitedMs)}ms — no window closed, app restored`,
      )
      rollBack()
    }, UPDATE_QUIT_UNWIND_MS)
  }

  function startWatchdog(): void {
    watchdog = setTimeout(() => {
      const note = quitEventObserved
        ? 'a quit event was already observed: the quit sequence completed but the process did not end'
        : 'no quit event observed'
      console.error(
        `Kelo: update-quit watchdog fired after ${UPDATE_QUIT_WATCHDOG_MS}ms — forcing exit with code 0 (${note})`,
      )
      // The forced exit skips the clean-up of an ordinary quit.
      deps.cleanupTempRecordings()
      deps.exitProcess()
    }, UPDATE_QUIT_WATCHDOG_MS)
  }

  return {
    arm(): void {
      clearAll()
      quitEventObserved = false
      // On Windows the installer is running before the quit begins, so there is no way back.
      if (deps.platform === 'darwin') startUnwind()
      else startWatchdog()
    },

    rollBack,

    /** macOS: the update is ready, and the windows are about to close. */
    onNativeQuit(): void {
      clearAll()
      startWatchdog()
    },

    /** The end of the quit sequence is not the end of the process, so the watchdog stays. */
    onQuitEventObserved(): void {
      quitEventObserved = true
      clearInterval(unwind)
    },
  }
}
