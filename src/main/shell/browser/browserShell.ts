/*
 * Builds the shell out of a local server, a link to the page over sockets and a record of the
 * current tab. The link comes first, because the desktop's dialogs go through its prompts; the
 * desktop must in turn exist before the server starts, which takes the platform from it. Once the
 * server is up, `entryUrl` holds the address that a window opens, and the page that loads there
 * reports back through the link to `tab`. The parts read `userData`, `entryUrl` and `tab` through
 * closures, so they see what is set after they were built.
 */
import os from 'node:os'
import path from 'node:path'
import type { PagePrompts } from '../../../shared/browserHost/protocol.ts'
import { createListeners } from '../../../shared/listeners.ts'
import type { Desktop } from '../desktop.ts'
import { findFfmpeg } from '../findFfmpeg.ts'
import { processErrors } from '../processErrors.ts'
import type {
  Capture,
  ChildDeath,
  Launch,
  ProcessDeath,
  SchemeHandler,
  ScreenSource,
  Shell,
} from '../shell.ts'
import { systemNetwork } from '../systemNetwork.ts'
import { createLifecycle } from './lifecycle.ts'
import { createPageLink } from './pageLink.ts'
import { hostFilesOf, systemAppData } from './profile.ts'
import { createRoutes } from './routes.ts'
import { createAesSecrets } from './secrets.ts'
import { type Keyring, loadSecretsKey } from './secretsKey.ts'
import { startServer } from './server.ts'
import { createTransfers, type Transfers } from './transfers.ts'
import { createTabWindow, type TabWindow } from './window.ts'
import { createNodeWorkers } from './workers.ts'

interface BrowserShellOptions {
  /** The folder that the build wrote. */
  outDir: string
  launch: Launch
  desktop(page: { prompts: PagePrompts; transfers: Transfers }): Desktop
  keyring?: Keyring
  /** Called with the address, token included, once the page can be opened there. */
  openPage(url: string): void
  exit(exitCode: number): void
}

/** What stands in the browser host for a running operating system's hooks and events. */
interface CaptureHooks {
  isGranted?: Parameters<Capture['onPermissionRequest']>[0]
  chooseScreen?: () => Promise<ScreenSource | undefined>
}

/** The same main process under plain Node, with its window in a tab of the user's browser. */
export function createBrowserShell(options: BrowserShellOptions) {
  const mainCode = path.join(options.outDir, 'main')
  // The routes hold this same map, so a scheme that is served after the server has started is
  // still found.
  const handlers = new Map<string, SchemeHandler>()
  const captureHooks: CaptureHooks = {}
  const pageGone = createListeners<[ProcessDeath]>()
  const childGone = createListeners<[ChildDeath]>()
  // Read anew at each use, so `setUserData` has to come before the lock is claimed and the server
  // starts; after that, lock and port file would stay in the old folder.
  let userData = path.join(systemAppData(), 'kelo')
  // Set by `becomeReady`, so a window may be opened only after `whenReady` has resolved.
  let entryUrl = ''
  // A second `create` replaces it, and page events, served origin and quit then concern the new
  // window alone.
  let tab: TabWindow | undefined

  // Each call also creates the folders when they are missing.
  const hostFiles = () => hostFilesOf(userData)
  const transfers = createTransfers(() => hostFiles().transfers)

  /** The loopback origin, the only one that the gate admits, stands for the one that was loaded. */
  function page() {
    // Until a window has loaded an address, the routes answer 404 and senders have a null origin.
    if (!tab?.state.url) return undefined
    const { protocol, host } = new URL(tab.state.url)
    return { origin: `${protocol}//${host}`, launchArguments: tab.options.pageArguments }
  }

  const link = createPageLink({
    sender: () => ({ origin: page()?.origin ?? null }),
    onConnected: () => tab?.raise('navigationStarted'),
    onLoaded: () => tab?.raise('loaded'),
  })
  const desktop = options.desktop({ prompts: link.prompts, transfers })

  const { lifecycle, system, quit } = createLifecycle({
    launch: options.launch,
    lockFolder: () => hostFiles().folder,
    async becomeReady() {
      const bridgeScript = path.join(options.outDir, 'browser-bridge', 'index.js')
      const { platform } = desktop.machine
      entryUrl = await startServer({
        portFile: hostFiles().port,
        answer: createRoutes({
          platform,
          bridgeScript,
          handlers,
          transfers,
          page,
          keepParcel: link.keepParcel,
        }),
        onSocket: link.accept,
      })
    },
    // Without a window nothing can refuse, so the quit goes on.
    closeWindows: () => tab?.requestClose() ?? true,
    unloadPage: link.prompts.unload,
    cleanUp: transfers.clear,
    exit: options.exit,
  })

  // The desktop is spread first, so a key of the same name below would win over it.
  const shell: Shell = {
    ...desktop,
    lifecycle,
    requests: link.requests,
    program: {
      isPackaged: false,
      isDevelopmentLaunch: false,
      runtime: { name: 'node', version: process.versions.node },
      launch: options.launch,
      // The name, the drawing and the links are the browser's own affair.
      setName() {},
      disableHardwareAcceleration() {},
      claimLinks() {},
    },
    paths: {
      appData: systemAppData,
      userData: () => userData,
      setUserData(folder) {
        userData = folder
      },
      temp: () => hostFiles().temp,
      downloads: () => path.join(os.homedir(), 'Downloads'),
      resources: path.join(options.outDir, '..', 'resources'),
      mainCode,
      ffmpeg: () => findFfmpeg({ isPackaged: false, mainCode }),
    },
    crashes: {
      ...processErrors,
      startReporter() {},
      onPageGone: pageGone.add,
      onChildGone: childGone.add,
    },
    windows: {
      create(windowOptions) {
        tab = createTabWindow({
          options: windowOptions,
          push: link.push,
          // A prompt carries a single argument, so name and argument travel as one object.
          callPage: (name, argument) => link.prompts.call({ name, argument }),
          open: () => options.openPage(entryUrl),
          hasPage: link.hasPage,
        })
        return tab.window
      },
    },
    schemes: { declare() {}, serve: (scheme, handler) => handlers.set(scheme, handler) },
    capture: {
      // Only stored, for whoever holds `outside` to call; assigning one key leaves the other hook
      // in place.
      onPermissionRequest: (isGranted) => Object.assign(captureHooks, { isGranted }),
      onDisplayMediaRequest: (chooseScreen) => Object.assign(captureHooks, { chooseScreen }),
      listScreens: async () => [],
    },
    secrets: createAesSecrets(() => loadSecretsKey(hostFiles().secretsKey, options.keyring)),
    network: systemNetwork,
    workers: createNodeWorkers((entry) => path.join(mainCode, `${entry}.js`)),
  }

  return {
    shell,
    /** False when the application cancelled the quit. */
    quit,
    /** The host's other side, where an operating system would stand. */
    outside: { ...system, pageGone, childGone, captureHooks, tab: () => tab },
  }
}
