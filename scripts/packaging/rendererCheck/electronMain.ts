// Electron's side of the check. It is bundled into a folder beside the application's bundles.

import path from 'node:path'
import { app, BrowserWindow, ipcMain, protocol } from 'electron'
import { APP_SCHEME, createAppSchemeHandler } from '../../../src/main/app/schemes/appScheme.ts'
import { PRIVILEGED_SCHEMES } from '../../../src/main/app/schemes/privileges.ts'
import { checkRenderer, type HiddenPage } from './checkRenderer.ts'

/**
 * Once bundled, import.meta.dirname is the folder of the script, so bundled('renderer') is a
 * sibling of that folder.
 */
const bundled = (name: string) => path.join(import.meta.dirname, '..', name)

function openHiddenPage(): HiddenPage {
  const { webContents } = new BrowserWindow({
    show: false,
    webPreferences: {
      offscreen: true,
      preload: bundled('bridge/index.cjs'),
      sandbox: true,
      contextIsolation: true,
    },
  })
  return {
    load: (url) => webContents.loadURL(url),
    evaluate: (expression) => webContents.executeJavaScript(expression),
    onConsole: (listener) => webContents.on('console-message', listener),
    // Electron gives a null frame if the sender has navigated away or been destroyed; such a
    // request counts as having no origin.
    handle: (channel, handler) =>
      ipcMain.handle(channel, ({ senderFrame }) =>
        handler({ origin: senderFrame?.origin ?? null }),
      ),
  }
}

// Electron accepts this only before it is ready, so it cannot move into the callback below.
protocol.registerSchemesAsPrivileged(PRIVILEGED_SCHEMES)

// Not awaited: Electron becomes ready only after this module has finished loading.
app
  .whenReady()
  .then(async () => {
    // Must come before the page is loaded, or its address would have no handler.
    protocol.handle(APP_SCHEME, createAppSchemeHandler(bundled('renderer')))
    // The exit code carries the verdict to the process that started Electron.
    app.exit((await checkRenderer(openHiddenPage(), process.env, console.log)) ? 0 : 1)
  })
  .catch((error: unknown) => {
    console.error('[verify] FAIL', error)
    app.exit(1)
  })
