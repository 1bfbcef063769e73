import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor.js'
import { NsisUpdater } from 'electron-updater/out/NsisUpdater.js'
import { adaptUpdater } from '../../../src/main/shell/electron/updater.ts'
import type { NativeUpdates } from '../../../src/main/shell/nativeUpdates.ts'

/** What the packager writes into `app-update.yml`. */
export interface FeedConfig {
  url: string
  /** Without one, electron-updater never asks about a download's signature. */
  publisherName?: string
}

interface WindowsInstallation {
  version: string
  feed: FeedConfig
  /** Gets the `app-update.yml`. */
  resourcesDir: string
  /** Gets the download cache, which outlives a run. */
  dataDir: string
  /** Stands for starting the installer and quitting. */
  handOver(): void
  /** Called if the updater means to install at an ordinary quit. */
  onQuitPlan?(): void
}

class NodeHttpExecutor extends ElectronHttpExecutor {
  override createRequest(options: http.RequestOptions, callback: (response: unknown) => void) {
    // The executor uses only what Node's request and Electron's have in common.
    return http.request(options, callback) as unknown as Electron.ClientRequest
  }
}

/** The real Windows updater under plain Node, behind the Electron host's own adapter. */
export function createWindowsUpdates(installation: WindowsInstallation): NativeUpdates {
  const { version, feed, resourcesDir, dataDir, handOver, onQuitPlan = () => {} } = installation
  const configPath = path.join(resourcesDir, 'app-update.yml')
  const config = { provider: 'generic', updaterCacheDirName: 'kelo-updater', ...feed }
  const lines = Object.entries(config).filter(([, value]) => value !== undefined)
  fs.writeFileSync(configPath, lines.map(([key, value]) => `${key}: ${value}\n`).join(''))

  const updater = new NsisUpdater(null, {
    version,
    name: 'Kelo',
    isPackaged: true,
    appUpdateConfigPath: configPath,
    userDataPath: dataDir,
    baseCachePath: dataDir,
    whenReady: async () => {},
    relaunch() {},
    quit() {},
    onQuit: onQuitPlan,
  })
  Object.assign(updater, {
    httpExecutor: new NodeHttpExecutor(),
    _testOnlyOptions: { platform: 'win32' },
    quitAndInstall: handOver,
  })

  return {
    open: (options) => adaptUpdater(updater, options),
    executablePath: 'C:\\Program Files\\Kelo\\Kelo.exe',
    moveToApplications() {},
  }
}
