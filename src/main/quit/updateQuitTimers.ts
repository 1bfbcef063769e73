const UPDATE_QUIT_UNWIND_MS = 2000
const UPDATE_QUIT_WATCHDOG_MS = 8000

export interface UpdateQuitTimersDeps {
  platform: NodeJS.Platform
  /** Must not throw. */
  cleanupTempRecordings(): void
  /** Takes back what the preparation of the install has latched. */
  onRollback(): void
  exitProcess(): void
  isNativeInstallPending(): boolean
}

/**
 * Nothing tells a hand-over that works from one that did nothing or stalled. The unwind restores
 * the application in the first case, and the watchdog ends the process in the second.
 */
export function createUpdateQuitTimers(deps: UpdateQuitTimersDeps) {
  let unwind: NodeJS.Timeout | undefined
  let watchdog: NodeJS.Timeout | undefined
  let anyWindowClosed = false
  let quitEventObserved = false

  function clearAll(): void {
    clearTimeout(unwind)
    clearTimeout(watchdog)
  }

  function onUnwind(): void {
    if (anyWindowClosed) return
    // After a rollback the user could start a recording, which a late install would then kill.
    if (deps.isNativeInstallPending()) {
      console.error(
        `Kelo: update-quit unwind fired after ${UPDATE_QUIT_UNWIND_MS}ms but a native install handoff is still pending — deferring to the watchdog instead of rolling back`,
      )
      return
    }
    console.error(
      `Kelo: update-quit unwound after ${UPDATE_QUIT_UNWIND_MS}ms — no window closed, app restored`,
    )
    deps.cleanupTempRecordings()
    deps.onRollback()
    clearAll()
  }

  function onWatchdog(): void {
    const note = quitEventObserved
      ? 'a quit event was already observed: the quit sequence completed but the process did not end'
      : 'no quit event observed'
    console.error(
      `Kelo: update-quit watchdog fired after ${UPDATE_QUIT_WATCHDOG_MS}ms — forcing exit with code 0 (${note})`,
    )
    // The forced exit skips the clean-up of an ordinary quit.
    deps.cleanupTempRecordings()
    deps.exitProcess()
  }

  return {
    arm(): void {
      clearAll()
      anyWindowClosed = false
      quitEventObserved = false
      // On Windows the installer is running before the quit begins, so there is no way back.
      if (deps.platform === 'darwin') unwind = setTimeout(onUnwind, UPDATE_QUIT_UNWIND_MS)
      watchdog = setTimeout(onWatchdog, UPDATE_QUIT_WATCHDOG_MS)
    },

    markWindowClosed(): void {
      anyWindowClosed = true
    },

    /** The end of the quit sequence is not the end of the process, so the watchdog stays. */
    onQuitEventObserved(): void {
      quitEventObserved = true
      clearTimeout(unwind)
    },
  }
}
