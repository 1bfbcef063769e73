/*
 * Opens sandboxed Electron windows and gives the rest of the program a narrow adapter in place of
 * the native object. Creation goes in order: the native window opens with the bridge as its
 * preload, gets its right-click menu, is wrapped, and is then recorded under its page's contents.
 * That record leads from bare contents, as a permission request carries them, back to the adapter.
 */
import { BrowserWindow, type WebContents } from 'electron'
import type { AppWindow, WindowEvent, WindowOptions, Windows } from '../shell.ts'

function openWindow(options: WindowOptions, bridgeScript: string): BrowserWindow {
  const native = new BrowserWindow({
    ...options.size,
    minWidth: options.minSize.width,
    minHeight: options.minSize.height,
    title: options.title,
    backgroundColor: options.backgroundColor,
    titleBarStyle: 'hidden',
    trafficLightPosition: options.macButtonPosition,
    ...(options.titleBarOverlay && { titleBarOverlay: options.titleBarOverlay }),
    webPreferences: {
      preload: bridgeScript,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webSecurity: true,
      additionalArguments: options.pageArguments,
      // A recording goes on in the hidden window, and its clock feeds the tray.
      backgroundThrottling: false,
    },
  })

  native.on('page-title-updated', (event) => event.preventDefault())
  native.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  // Electron raises this for navigation that the page starts, not for `loadURL`, so `load` does
  // not pass through `allowNavigation`.
  native.webContents.on('will-navigate', (event) => {
    if (!options.allowNavigation(event.url)) event.preventDefault()
  })
  return native
}

function adapt(native: BrowserWindow): AppWindow {
  const { webContents } = native
  // One shared function, so that `bringForward` can remove the very listener that the method
  // `hide` added.
  const hide = () => native.hide()
  const subscribe: Record<WindowEvent, (listener: () => void) => unknown> = {
    loaded: (listener) => webContents.on('did-finish-load', listener),
    navigationStarted: (listener) => webContents.on('did-start-navigation', listener),
    pageGone: (listener) => webContents.on('render-process-gone', listener),
    shown: (listener) => native.on('show', listener),
    focused: (listener) => native.on('focus', listener),
    closed: (listener) => native.on('closed', listener),
  }

  return {
    load: (url) => native.loadURL(url),
    push(channel, payload) {
      // Sending to destroyed contents would throw, so a late push is dropped.
      if (!webContents.isDestroyed()) webContents.send(channel, payload)
    },
    // Both values go in as JSON literals, so quotes in them cannot end the expression: `stop` with
    // `{ a: 1 }` runs `globalThis["stop"]?.({"a":1})`.
    callPage: (name, argument) =>
      webContents.executeJavaScript(
        `globalThis[${JSON.stringify(name)}]?.(${JSON.stringify(argument)})`,
        true,
      ),
    bringForward() {
      // It may still be on its way out of full screen, to be hidden then.
      native.off('leave-full-screen', hide)
      if (native.isMinimized()) native.restore()
      native.show()
      native.focus()
    },
    hide() {
      if (process.platform !== 'darwin' || !native.isFullScreen()) return hide()
      // A window hidden in full screen leaves its own black desktop behind.
      native.once('leave-full-screen', hide)
      // Leaving full screen takes time; the listener above must be in place before it starts.
      native.setFullScreen(false)
    },
    close: () => native.close(),
    setTitleBarOverlay: (overlay) => native.setTitleBarOverlay(overlay),
    on: (event, listener) => subscribe[event](() => listener()),
    onCloseRequested: (listener) => native.on('close', listener),
  }
}

export function createElectronWindows(
  bridgeScript: string,
  offerEditing: (window: BrowserWindow) => void,
) {
  // Held weakly, so a closed window needs no removal here.
  const byContents = new WeakMap<WebContents, AppWindow>()

  const windows: Windows = {
    create(options) {
      const native = openWindow(options, bridgeScript)
      offerEditing(native)
      const window = adapt(native)
      byContents.set(native.webContents, window)
      return window
    },
  }

  return { windows, windowOf: (contents: WebContents) => byContents.get(contents) ?? null }
}
