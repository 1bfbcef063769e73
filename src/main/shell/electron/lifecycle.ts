import fs from 'node:fs'
import path from 'node:path'
import { app, autoUpdater } from 'electron'
import type { Lifecycle } from '../shell.ts'

/** By Chromium's own lock: a link that names its process, or on Windows a file that goes with it. */
function isInUse(userData: string): boolean {
  if (process.platform === 'win32') return fs.existsSync(path.join(userData, 'lockfile'))
  try {
    const holder = fs.readlinkSync(path.join(userData, 'SingletonLock'))
    return process.kill(Number(holder.split('-').at(-1)), 0)
  } catch {
    // There is no lock, or a crash has left it.
    return false
  }
}

export function createElectronLifecycle(): Lifecycle {
  // Without a listener Electron quits when the last window closes; here only a request quits.
  app.on('window-all-closed', () => {})

  return {
    async claimSingleInstance() {
      if (app.requestSingleInstanceLock()) return true
      const userData = app.getPath('userData')
      // Electron answers the same where it cannot make its lock. This fails there, and says why.
      if (!isInUse(userData)) fs.rmdirSync(fs.mkdtempSync(path.join(userData, 'lock-')))
      return false
    },
    whenReady: () => app.whenReady(),
    onSecondLaunch: (listener) =>
      app.on('second-instance', (_, argv, workingDirectory) =>
        listener({ argv, workingDirectory }),
      ),
    onActivate: (listener) => app.on('activate', () => listener()),
    onUrlOpened: (listener) =>
      app.on('open-url', (event, url) => {
        event.preventDefault()
        listener(url)
      }),
    onFileOpened: (listener) =>
      app.on('open-file', (event, filePath) => {
        event.preventDefault()
        listener(filePath)
      }),

    quit: () => app.quit(),
    onQuitRequested: (listener) => app.on('before-quit', listener),
    onAboutToQuit(listener) {
      app.on('will-quit', listener)
      return () => app.off('will-quit', listener)
    },
    onQuit: (listener) => app.on('quit', (_, exitCode) => listener(exitCode)),
    onUpdateQuit: (listener) => autoUpdater.on('before-quit-for-update', listener),
    onSessionEnding: (listener) =>
      app.on('browser-window-created', (_, window) => window.on('query-session-end', listener)),
    exit: (exitCode) => app.exit(exitCode),
  }
}
