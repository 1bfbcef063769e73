import { app, autoUpdater } from 'electron'
import type { Lifecycle } from '../shell.ts'

export function createElectronLifecycle(): Lifecycle {
  // Without a listener Electron quits when the last window closes; here only a request quits.
  app.on('window-all-closed', () => {})

  return {
    claimSingleInstance: async () => app.requestSingleInstanceLock(),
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
