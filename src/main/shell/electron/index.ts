import fs from 'node:fs'
import path from 'node:path'
import {
  app,
  crashReporter,
  desktopCapturer,
  ipcMain,
  protocol,
  safeStorage,
  session,
} from 'electron'
import { PRIVATE_FOLDER_MODE } from '../../util/atomicFile.ts'
import { APP_ID } from '../appId.ts'
import { findFfmpeg } from '../findFfmpeg.ts'
import { processErrors } from '../processErrors.ts'
import type { Shell } from '../shell.ts'
import { systemNetwork } from '../systemNetwork.ts'
import { createElectronDesktop } from './desktop.ts'
import { createElectronLifecycle } from './lifecycle.ts'
import { createElectronMenu } from './menu.ts'
import { createElectronTray } from './tray.ts'
import { openAutoUpdater } from './updater.ts'
import { createElectronWindows } from './windows.ts'
import { createElectronWorkers } from './workers.ts'

/**
 * They hand the pages to another program, or run it as a part of Kelo. No fuse covers them, and
 * Chromium heeds them only once the application is ready.
 */
const SWITCHES_OF_INTRUDERS = [
  'remote-debugging-port',
  'remote-debugging-pipe',
  'browser-subprocess-path',
  'gpu-launcher',
  'renderer-cmd-prefix',
  'utility-cmd-prefix',
]

/** The host that ships. It forwards calls and events, and decides nothing. */
export function createElectronShell(mainCode: string): Shell {
  const { menu, offerEditing } = createElectronMenu()
  const bridgeScript = path.join(mainCode, '../bridge/index.cjs')
  const { windows, windowOf } = createElectronWindows(bridgeScript, offerEditing)
  // For each language Chromium would fetch a dictionary from its own servers, unasked.
  app.on('session-created', (created) => created.setSpellCheckerLanguages([]))
  // Else any program could start Kelo with one, and use its microphone and archive.
  if (app.isPackaged) for (const name of SWITCHES_OF_INTRUDERS) app.commandLine.removeSwitch(name)
  // Windows shows notifications only under the id that the installer gave our shortcut.
  if (process.platform === 'win32' && app.isPackaged) app.setAppUserModelId(APP_ID)

  return {
    ...createElectronDesktop(),
    menu,
    windows,
    lifecycle: createElectronLifecycle(),
    network: systemNetwork,
    workers: createElectronWorkers(mainCode),
    tray: { create: createElectronTray },

    updates: {
      open: openAutoUpdater,
      executablePath: process.execPath,
      moveToApplications: () => app.moveToApplicationsFolder(),
    },

    program: {
      isPackaged: app.isPackaged,
      isDevelopmentLaunch: process.defaultApp === true,
      runtime: { name: 'electron', version: process.versions.electron },
      launch: { argv: process.argv, workingDirectory: process.cwd() },
      setName: (name) => app.setName(name),
      disableHardwareAcceleration: () => app.disableHardwareAcceleration(),
      claimLinks(scheme, command) {
        if (app.isDefaultProtocolClient(scheme)) return
        if (command) app.setAsDefaultProtocolClient(scheme, command.executable, command.args)
        else app.setAsDefaultProtocolClient(scheme)
      },
    },

    paths: {
      appData: () => app.getPath('appData'),
      userData: () => app.getPath('userData'),
      setUserData(folder) {
        // Electron refuses a folder that does not exist, as on every first launch.
        fs.mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
        app.setPath('userData', path.resolve(folder))
      },
      temp: () => path.join(app.getPath('userData'), 'temp'),
      formerTemp: () => app.getPath('temp'),
      downloads: () => app.getPath('downloads'),
      resources: process.resourcesPath,
      mainCode,
      ffmpeg: () => findFfmpeg({ isPackaged: app.isPackaged, mainCode }),
    },

    crashes: {
      ...processErrors,
      startReporter: () => crashReporter.start({ uploadToServer: false, compress: false }),
      onPageGone: (listener) => app.on('render-process-gone', (_, __, death) => listener(death)),
      onChildGone: (listener) => app.on('child-process-gone', (_, death) => listener(death)),
    },

    schemes: {
      declare: (schemes) => protocol.registerSchemesAsPrivileged(schemes),
      serve: (scheme, handler) => protocol.handle(scheme, handler),
    },

    capture: {
      onPermissionRequest(isGranted) {
        session.defaultSession.setPermissionRequestHandler((contents, permission, answer) =>
          answer(isGranted({ permission, window: windowOf(contents) })),
        )
        // Most interfaces check before they ask, and a check that nobody answers is granted.
        session.defaultSession.setPermissionCheckHandler((contents, permission) =>
          isGranted({ permission, window: contents && windowOf(contents) }),
        )
      },
      onDisplayMediaRequest(chooseScreen) {
        session.defaultSession.setDisplayMediaRequestHandler(async (_, answer) => {
          const video = await chooseScreen()
          answer({ ...(video && { video }), audio: 'loopback' })
        })
      },
      listScreens: () =>
        desktopCapturer.getSources({ types: ['screen'], thumbnailSize: { width: 0, height: 0 } }),
    },

    requests: {
      handle: (channel, handler) =>
        ipcMain.handle(channel, ({ senderFrame }, payload) =>
          handler({ origin: senderFrame?.origin ?? null }, payload),
        ),
      listen: (channel, listener) =>
        ipcMain.on(channel, ({ senderFrame }, payload) =>
          listener({ origin: senderFrame?.origin ?? null }, payload),
        ),
    },

    secrets: {
      isAvailable: () => safeStorage.isEncryptionAvailable(),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
    },
  }
}
