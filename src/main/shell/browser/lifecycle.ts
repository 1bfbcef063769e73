import { setTimeout as delay } from 'node:timers/promises'
import { createListeners } from '../../../shared/listeners.ts'
import type { Cancellable, Launch, Lifecycle } from '../shell.ts'
import { raise } from './cancellable.ts'
import { claimFolder } from './singleInstance.ts'

interface LifecycleDeps {
  launch: Launch
  lockFolder(): string
  /** Runs once the lock is held; the shell is ready when it has finished. */
  becomeReady(): Promise<void>
  /** False when a window refused. */
  closeWindows(): boolean
  /** A tab outlives the quit, so it has to be told to send what a closing window would. */
  unloadPage(): Promise<void>
  /** Runs at the end of a quit of the process that held the lock. */
  cleanUp(): void
  exit(exitCode: number): void
}

/** As long as Electron takes to wind down: time for the last push and usage events to leave. */
const QUIT_GRACE_MS = 250
/** A tab that is frozen, or shows a dialog, never answers. */
const UNLOAD_TIMEOUT_MS = 3000

export function createLifecycle(deps: LifecycleDeps) {
  const secondLaunch = createListeners<[Launch]>()
  const quitRequested = createListeners<[Cancellable]>()
  const aboutToQuit = createListeners<[Cancellable]>()
  const quitDone = createListeners<[exitCode: number]>()
  /** The events that only an operating system raises. */
  const system = {
    activate: createListeners(),
    urlOpened: createListeners<[url: string]>(),
    fileOpened: createListeners<[filePath: string]>(),
  }
  let releaseLock: (() => void) | null = null
  let ready: Promise<void> | undefined
  let hasQuit = false

  async function windDown(): Promise<void> {
    // It fails only when no tab is open, and then there is nothing to wait for.
    await Promise.race([deps.unloadPage().catch(() => {}), delay(UNLOAD_TIMEOUT_MS)])
    await delay(QUIT_GRACE_MS)
    if (releaseLock) deps.cleanUp()
    releaseLock?.()
    deps.exit(0)
  }

  /** False when the quit was cancelled. */
  function quit(): boolean {
    if (hasQuit) return true
    if (!raise(quitRequested) || !deps.closeWindows()) return false
    // Closing a window may itself have asked for the quit.
    if (hasQuit) return true
    if (!raise(aboutToQuit)) return false

    hasQuit = true
    quitDone.emit(0)
    void windDown()
    return true
  }

  const lifecycle: Lifecycle = {
    async claimSingleInstance() {
      releaseLock = await claimFolder(deps.lockFolder(), deps.launch, secondLaunch.emit)
      if (!releaseLock) console.warn('Kelo: already running on this profile')
      return releaseLock !== null
    },
    whenReady: () => (ready ??= deps.becomeReady()),
    onSecondLaunch: secondLaunch.add,
    onActivate: system.activate.add,
    onUrlOpened: system.urlOpened.add,
    onFileOpened: system.fileOpened.add,
    quit,
    onQuitRequested: quitRequested.add,
    onAboutToQuit: aboutToQuit.add,
    onQuit: quitDone.add,
    // Only a native window is told of it.
    onUpdateQuit() {},
    onSessionEnding() {},
    exit: deps.exit,
  }

  return { lifecycle, system, quit }
}
