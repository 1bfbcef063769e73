import { Session } from 'node:inspector/promises'
import path from 'node:path'
import { OUT_DIR } from '../../../scripts/lib/project.ts'
import type { BuildSettings } from '../../../src/main/app/environment.ts'
import { createBrowserShell } from '../../../src/main/shell/browser/browserShell.ts'
import { createPersonalDesktop } from '../../../src/main/shell/browser/personalDesktop.ts'
import type { ScreenSource, Shell, WindowEvent } from '../../../src/main/shell/shell.ts'
import { createListeners } from '../../../src/shared/listeners.ts'
import { testNetwork } from '../../support/calendar/network.ts'
import { createScriptedDesktop, type DesktopSetup } from '../../support/shell/scriptedDesktop.ts'
import { createScriptedTray } from '../../support/shell/scriptedTray.ts'
import type { FeedConfig } from '../../support/updateFeed/windowsUpdates.ts'
import { createPosedUpdates, layOutResources } from './posedUpdates.ts'
import { createPosedWorkers } from './posedWorkers.ts'

/** The machine that a test has the browser host pose as. */
export interface Pose {
  /** Holds the application-data and downloads folders. */
  home: string
  desktop: Partial<DesktopSetup>
  /** Dialogs and the clipboard go through the page, as they do for a person. */
  personal: boolean
  isPackaged: boolean
  build: BuildSettings
  /** Has the real Windows updater read this feed. */
  updateFeed?: FeedConfig
  /** The command line after the executable. */
  args: string[]
  /** What macOS hands over before the application is ready. */
  openedAtStart: ({ url: string } | { file: string })[]
  secretStore: SecretStoreState
}

type SecretStoreState = 'working' | 'unavailable' | 'unreadable'

/** The browser host with a test on its other side. `controls` is what that test can do. */
export async function createPosedHost(pose: Pose, openPage: (url: string) => void) {
  const { desktop, user } = createScriptedDesktop(pose.desktop)
  const menuBar = createScriptedTray()
  const updater = await createPosedUpdates(pose.home, pose.build.version, pose.updateFeed)
  const {
    shell: real,
    quit,
    outside,
  } = createBrowserShell({
    outDir: OUT_DIR,
    launch: { argv: ['kelo', ...pose.args], workingDirectory: process.cwd() },
    desktop: (page) => (pose.personal ? createPersonalDesktop(page) : desktop),
    openPage,
    exit: (exitCode) => process.exit(exitCode),
  })
  const program = { name: '', hardwareAcceleration: true, linkSchemes: [] as string[] }
  let { secretStore } = pose
  let screens: ScreenSource[] = []
  let forcedExit = real.lifecycle.exit
  const updateQuit = createListeners()
  const posedWorkers = createPosedWorkers(real.workers)

  const shell: Shell = {
    ...real,
    lifecycle: {
      ...real.lifecycle,
      onUpdateQuit: updateQuit.add,
      exit: (exitCode) => forcedExit(exitCode),
    },
    workers: posedWorkers.workers,
    ...(!pose.personal && { tray: menuBar.systemTray, updates: updater.updates }),
    program: {
      ...real.program,
      isPackaged: pose.isPackaged,
      setName: (name) => Object.assign(program, { name }),
      disableHardwareAcceleration: () => Object.assign(program, { hardwareAcceleration: false }),
      claimLinks: (scheme) => program.linkSchemes.push(scheme),
    },
    paths: {
      ...real.paths,
      appData: () => pose.home,
      downloads: () => path.join(pose.home, 'Downloads'),
      resources: layOutResources(pose.home),
    },
    capture: { ...real.capture, listScreens: async () => screens },
    network: testNetwork,
    secrets: {
      isAvailable: () => secretStore !== 'unavailable' && real.secrets.isAvailable(),
      encrypt(text) {
        if (secretStore === 'unavailable') throw new Error('the secret store is unavailable')
        return real.secrets.encrypt(text)
      },
      decrypt(bytes) {
        if (secretStore !== 'working') throw new Error('the secret store cannot decrypt')
        return real.secrets.decrypt(bytes)
      },
    },
  }

  function tab() {
    const open = outside.tab()
    if (!open) throw new Error('there is no window yet')
    return open
  }

  const controls = {
    ...user,
    ...posedWorkers.controls,
    ...menuBar.user,
    ...updater.controls,
    program: () => program,
    /** False when the application cancelled the quit. */
    requestQuit: quit,
    /** Keeps the process alive past an install's watchdog, so that a test may take its time. */
    ignoreForcedExit() {
      forcedExit = () => {}
    },
    /** The native updater of a Mac has unpacked the update, and closes the windows next. */
    beginUpdateQuit: updateQuit.emit,
    activate: outside.activate.emit,
    openUrl: outside.urlOpened.emit,
    openFile: outside.fileOpened.emit,

    window() {
      const { allowNavigation: _, ...options } = tab().options
      return { ...options, ...tab().state }
    },
    closeWindow: () => tab().requestClose(),
    raiseWindowEvent: (event: WindowEvent) => tab().raise(event),
    mayNavigateTo: (url: string) => tab().options.allowNavigation(url),
    /** Sends a push as if the main process had. */
    push: (channel: string, payload?: unknown) => tab().window.push(channel, payload),
    crashPage() {
      outside.pageGone.emit({ reason: 'crashed', exitCode: 1 })
      tab().raise('pageGone')
    },
    throwUncaught(message: string) {
      setImmediate(() => {
        throw new Error(message)
      })
    },

    askPermission: (permission: string, from: 'our page' | 'another page') =>
      outside.captureHooks.isGranted?.({
        permission,
        window: from === 'our page' ? tab().window : null,
      }),
    askDisplayMedia(available: ScreenSource[]) {
      screens = available
      return outside.captureHooks.chooseScreen?.()
    },
    setSecretStore(state: SecretStoreState) {
      secretStore = state
    },
    /** Moves the main process's monotonic clock forward. Timers and the date stay as they are. */
    passTime(ms: number) {
      const now = performance.now.bind(performance)
      performance.now = () => now() + ms
    },
    async memoryAfterCollection() {
      const inspector = new Session()
      inspector.connect()
      await inspector.post('HeapProfiler.collectGarbage')
      inspector.disconnect()
      return process.memoryUsage()
    },
    decrypt: real.secrets.decrypt,
    hasGlobal: (name: string) => name in globalThis,
  }

  return { shell, controls }
}

export type HostControls = Awaited<ReturnType<typeof createPosedHost>>['controls']
