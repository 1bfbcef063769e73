// Electron's binary is not needed here: the host runs against a double of the calls that it makes.

import type { EventEmitter } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { runInNewContext } from 'node:vm'
import type * as Electron from 'electron'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { tempDir } from '../../../../test/support/tempDir.ts'
import type { BuildSettings } from '../../app/environment.ts'
import { installQuitGuard } from '../../app/quitGuard.ts'
import { startKelo } from '../../app/startKelo.ts'
import { menuTexts } from '../../texts/menuTexts.ts'
import type { WindowOptions } from '../shell.ts'
import { createElectronShell } from './index.ts'

/**
 * Hoisted because the mock of `electron` needs it while the host's static imports are being
 * loaded, which is also why it imports its own modules dynamically. One double serves the whole
 * file, so tests look at the last call or the last window rather than at a fresh Electron.
 */
const double = await vi.hoisted(async () => {
  const { EventEmitter } = await import('node:events')
  const { existsSync } = await import('node:fs')
  // Filled by `setPath` alone. The single-instance lock below succeeds only once `userData` is in
  // here, which turns a wrong order of steps into a failed lock.
  const paths = new Map<string, string>()

  class BrowserWindow extends EventEmitter {
    static last: BrowserWindow
    /**
     * The newest window counts as focused, so a picker opened after `windows.create` finds an
     * owner.
     */
    static getFocusedWindow = () => BrowserWindow.last
    readonly options: Electron.BrowserWindowConstructorOptions
    readonly webContents = Object.assign(new EventEmitter(), {
      setWindowOpenHandler: vi.fn<Electron.WebContents['setWindowOpenHandler']>(),
      executeJavaScript: vi.fn<Electron.WebContents['executeJavaScript']>(),
    })
    readonly hide = vi.fn<() => void>()
    /**
     * Permanently full screen, and `setFullScreen` does nothing, so a test decides when that ends
     * by emitting `leave-full-screen` itself.
     */
    isFullScreen = () => true
    isMinimized = () => false
    setFullScreen() {}
    show() {}
    focus() {}
    constructor(options: Electron.BrowserWindowConstructorOptions) {
      super()
      this.options = options
      BrowserWindow.last = this
      // Announces the window on `app` as Electron does. `double` is read only when a window is
      // built, by which time it has been assigned.
      double.app.emit('browser-window-created', {}, this)
    }
  }

  class Menu extends EventEmitter {
    static setApplicationMenu = vi.fn<typeof Electron.Menu.setApplicationMenu>()
    /**
     * Keeps the template itself as `items`, so a test can compare labels, roles and submenus just
     * as the host wrote them.
     */
    static buildFromTemplate = (items: Electron.MenuItemConstructorOptions[]) => new Menu(items)
    readonly items: Electron.MenuItemConstructorOptions[]
    constructor(items: Electron.MenuItemConstructorOptions[]) {
      super()
      this.items = items
    }
  }

  class Tray extends EventEmitter {
    static last: Tray
    readonly setContextMenu = vi.fn<(menu: Menu) => void>()
    readonly popUpContextMenu = vi.fn<(menu: Menu) => void>()
    constructor() {
      super()
      Tray.last = this
    }
  }

  // Plain Node has no `getSystemVersion`, which `createElectronDesktop` calls while it builds its
  // result.
  Object.assign(process, { getSystemVersion: () => '15.1' })
  return {
    BrowserWindow,
    Tray,
    Menu,
    nativeImage: { createFromDataURL: () => ({ addRepresentation() {}, setTemplateImage() {} }) },
    app: Object.assign(new EventEmitter(), {
      getPreferredSystemLanguages: () => ['en-GB'],
      getPath: (name: string) => paths.get(name),
      setPath(name: string, folder: string) {
        // Electron too refuses a folder that does not exist, so the host has to make it before
        // naming it.
        if (!existsSync(folder)) throw new Error('Failed to set path')
        paths.set(name, folder)
      },
      setName() {},
      disableHardwareAcceleration() {},
      isDefaultProtocolClient: () => true,
      requestSingleInstanceLock: vi.fn(() => paths.has('userData')),
      // Never settles, so nothing that waits for Electron to be ready can run in these tests.
      whenReady: () => new Promise(() => {}),
      exit: vi.fn<Electron.App['exit']>(),
    }),
    crashReporter: { start: vi.fn<Electron.CrashReporter['start']>() },
    protocol: {
      registerSchemesAsPrivileged: vi.fn<Electron.Protocol['registerSchemesAsPrivileged']>(),
    },
    ipcMain: { handle: vi.fn<Electron.IpcMain['handle']>() },
    dialog: {
      showOpenDialog: vi.fn<(...options: unknown[]) => Promise<{ filePaths: string[] }>>(),
      showErrorBox: vi.fn<Electron.Dialog['showErrorBox']>(),
      showMessageBox:
        vi.fn<(options: Electron.MessageBoxOptions) => Promise<{ response: number }>>(),
    },
    utilityProcess: { fork: vi.fn<typeof Electron.utilityProcess.fork>() },
    session: {
      defaultSession: {
        setPermissionRequestHandler: vi.fn<Electron.Session['setPermissionRequestHandler']>(),
        setPermissionCheckHandler: vi.fn<Electron.Session['setPermissionCheckHandler']>(),
        setDisplayMediaRequestHandler: vi.fn<Electron.Session['setDisplayMediaRequestHandler']>(),
      },
    },
  }
})
vi.mock('electron', () => double)

const OPTIONS: WindowOptions = {
  title: 'Kelo',
  size: { width: 1280, height: 800 },
  minSize: { width: 620, height: 560 },
  backgroundColor: '#000000',
  macButtonPosition: { x: 14, y: 16 },
  pageArguments: ['--kelo-system-locale=en'],
  allowNavigation: (url) => url.startsWith('app://kelo/'),
}

const BUILD: BuildSettings = {
  version: '1.0.0',
  apiBaseUrl: '',
  modelsBaseUrl: '',
  updatePublicKeys: [],
  supportEmail: '',
  partnershipUrl: '',
}

/**
 * The folder lies inside `app.asar` on purpose: the expected preload and worker paths are derived
 * from it.
 */
const newShell = () => createElectronShell('/Kelo/resources/app.asar/out/main')

/** Calls the function that the host gave to one of Electron's setters. */
function callInstalled(setter: { mock: { lastCall?: unknown[] } }, ...args: unknown[]): unknown {
  // Takes the last function among the arguments, which suits setters that receive just a handler
  // as well as `ipcMain.handle`, where the channel comes first.
  const installed = setter.mock.lastCall?.findLast((arg) => typeof arg === 'function')
  if (!installed) throw new Error('the host installed nothing')
  return Reflect.apply(installed, undefined, args)
}

/**
 * Emits a made-up event and tells whether a listener prevented it. `fields` become properties of
 * the event and `args` follow it. Emitting is synchronous, so a listener that prevents only after
 * an `await` counts as not having done so.
 */
function isPrevented(
  emitter: EventEmitter,
  name: string,
  fields = {},
  ...args: unknown[]
): boolean {
  const preventDefault = vi.fn()
  emitter.emit(name, { preventDefault, ...fields }, ...args)
  return preventDefault.mock.calls.length > 0
}

// Each shell may add listeners to the one shared `app`; without this, shells of earlier tests
// would answer the events of later ones.
beforeEach(() => {
  double.app.removeAllListeners()
})

/**
 * Call it before `newShell()`, so that a platform read while the shell is being built is the posed
 * one. The real value is captured first and put back when the test finishes.
 */
function poseAs(value: NodeJS.Platform): void {
  const { platform } = process
  onTestFinished(() => void Object.defineProperty(process, 'platform', { value: platform }))
  Object.defineProperty(process, 'platform', { value })
}

/** Starts the real application, whose shell never becomes ready. */
function startUpToReady(userData: string): void {
  const shell = newShell()
  // The two handlers are emptied so that starting the application does not take over the test
  // runner's own uncaught errors.
  const crashes = { ...shell.crashes, onUncaughtError() {}, onUnhandledRejection() {} }
  // Not awaited, and the tests check right afterwards, so they see only what `startKelo` does
  // synchronously.
  void startKelo({ ...shell, crashes }, { KELO_USER_DATA_DIR: userData }, BUILD)
}

test('a first launch settles its folder, schemes and lock before Electron can be ready', () => {
  // Several missing levels, so the start must create the whole chain before the double's `setPath`
  // accepts it.
  const userData = path.join(tempDir(), 'not/there/yet')

  startUpToReady(userData)

  expect(double.app.getPath('userData')).toBe(userData)
  expect(double.crashReporter.start.mock.lastCall).toMatchObject([{ uploadToServer: false }])
  // The array has to match in length and order, so a further scheme would fail here as well.
  expect(double.protocol.registerSchemesAsPrivileged.mock.lastCall).toMatchObject([
    [{ scheme: 'kelo-audio' }, { scheme: 'app' }],
  ])
  // True shows that `userData` was already set when the lock was requested. Electron ties the lock
  // to that folder, so asking earlier would lock the wrong one.
  expect(double.app.requestSingleInstanceLock).toHaveLastReturnedWith(true)
})

test('a user-data folder that cannot be made ends the start with an error box', () => {
  // A plain file stands where the folder should be, so creating the folder has to fail.
  const file = path.join(tempDir(), 'file')
  fs.writeFileSync(file, '')

  startUpToReady(file)

  expect(double.dialog.showErrorBox).toHaveBeenLastCalledWith(
    "Kelo couldn't start",
    expect.stringContaining(file),
  )
  expect(double.app.exit).toHaveBeenLastCalledWith(1)
})

test('the page is sandboxed, and can neither leave, open a window nor retitle its own', () => {
  newShell().windows.create(OPTIONS)
  const native = double.BrowserWindow.last

  // The dots in the preload pattern also match a path separator, so it holds with slashes and
  // backslashes. `out/bridge` is a sibling of the `out/main` given to `newShell`.
  expect(native.options.webPreferences).toMatchObject({
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    webSecurity: true,
    preload: expect.stringMatching(/app\.asar.out.bridge.index\.cjs$/),
    additionalArguments: ['--kelo-system-locale=en'],
  })
  expect(callInstalled(native.webContents.setWindowOpenHandler)).toEqual({ action: 'deny' })
  expect(isPrevented(native, 'page-title-updated')).toBe(true)
  expect(isPrevented(native.webContents, 'will-navigate', { url: 'https://example.com/' })).toBe(
    true,
  )
  // The allowed address shows that the listener asks `allowNavigation` instead of blocking every
  // navigation.
  expect(isPrevented(native.webContents, 'will-navigate', { url: 'app://kelo/a' })).toBe(false)
})

test('a Mac hides a full-screen window once it has left that, unless it was wanted again', () => {
  poseAs('darwin')
  const window = newShell().windows.create(OPTIONS)
  const { last: native } = double.BrowserWindow

  // The window is full screen, so this hide stays pending until the event below; `bringForward`
  // has to cancel it.
  window.hide()
  window.bringForward()
  native.emit('leave-full-screen')
  expect(native.hide).not.toHaveBeenCalled()

  // With nothing in between, the same event now completes the hide. Exactly one call also shows
  // that the cancelled one did not come back.
  window.hide()
  native.emit('leave-full-screen')
  expect(native.hide).toHaveBeenCalledOnce()
})

test('the menu keeps the editing keys, and has none that reloads the page', () => {
  newShell().menu?.show(menuTexts('ru'))

  const menu = JSON.stringify(double.Menu.setApplicationMenu.mock.lastCall)
  // Matches the serialized template, so `role` must stand directly before `label`. The Russian
  // label shows that the text comes from `menuTexts` and not from the role's default.
  expect(menu).toContain('"role":"paste","label":"Вставить"')
  // Electron's ready-made menus are ruled out along with the reload roles, since `viewMenu` would
  // bring reload items without naming them in the template.
  expect(menu).not.toMatch(/reload|(edit|view|file|app)Menu/i)
})

test.each([
  [{ origin: 'https://example.com', url: 'app://kelo/' }, 'https://example.com'],
  [null, null],
])('the sender of the frame %j is the origin that it was loaded from', (senderFrame, origin) => {
  // The handler returns its sender, which makes it the result of the call. In the first row origin
  // and address differ, so a sender built from `url` would fail; Electron gives a null frame once
  // the frame is gone.
  newShell().requests.handle('kelo:getUser', (sender) => sender)

  expect(callInstalled(double.ipcMain.handle, { senderFrame })).toEqual({ origin })
})

test('a permission request or check names the window that it comes from', () => {
  const shell = newShell()
  const ours = shell.windows.create(OPTIONS)
  shell.capture.onPermissionRequest(({ window }) => window === ours)
  const answer = vi.fn()

  // The empty object belongs to no window, so the comparison with `ours` gives false and the
  // request is denied.
  for (const contents of [double.BrowserWindow.last.webContents, {}]) {
    callInstalled(
      double.session.defaultSession.setPermissionRequestHandler,
      contents,
      'media',
      answer,
    )
  }

  // Unlike a request, a check can arrive with null in place of its contents, and that must end in
  // a refusal, not an exception.
  const checks = [double.BrowserWindow.last.webContents, {}, null].map((contents) =>
    callInstalled(double.session.defaultSession.setPermissionCheckHandler, contents, 'media'),
  )

  // One answer for each request, in order, and without waiting: nothing is awaited before this
  // line.
  expect(answer.mock.calls).toEqual([[true], [false]])
  expect(checks).toEqual([true, false, false])
})

test.each([undefined, { id: 'screen:1', name: 'Screen' }])(
  'display capture gives the system sound, with the screen %j',
  async (video) => {
    newShell().capture.onDisplayMediaRequest(async () => video)
    const answer = vi.fn()

    await callInstalled(double.session.defaultSession.setDisplayMediaRequestHandler, {}, answer)

    // Strict equality tells a missing `video` from one that is undefined. Without a screen the
    // answer must be exactly `{ audio: 'loopback' }`.
    expect(answer.mock.calls).toStrictEqual([[{ ...(video && { video }), audio: 'loopback' }]])
  },
)

test('links and files that come before ready are taken over from the system', () => {
  const { lifecycle } = newShell()
  const opened = vi.fn()
  lifecycle.onUrlOpened(opened)
  lifecycle.onFileOpened(opened)

  // The empty object stands for the event's extra fields; the address comes after the event, where
  // Electron passes it.
  expect(isPrevented(double.app, 'open-url', {}, 'kelo://open')).toBe(true)
  expect(isPrevented(double.app, 'open-file', {}, '/a.mp3')).toBe(true)
  expect(opened.mock.calls).toEqual([['kelo://open'], ['/a.mp3']])
})

test.each([
  ['recording', true],
  ['idle', false],
])('a log-off from Windows while %s is held up for a question: %s', (phase, isHeldUp) => {
  const { lifecycle, windows } = newShell()
  const confirm = vi.fn(async () => false)
  const guard = installQuitGuard({
    lifecycle,
    dialogs: { confirm },
    t: (key) => key,
    recordingPhase: () => phase,
    untilNextRecording: () => () => true,
    discardRecording() {},
  })
  // Created after the guard was installed, so the guard must also cover windows that come later.
  windows.create(OPTIONS)

  // The event is judged as soon as it has been emitted, so the log-off has to be stopped before
  // the question is answered.
  expect(isPrevented(double.BrowserWindow.last, 'query-session-end')).toBe(isHeldUp)
  // `Number` turns the flag into the count: one question while recording, none when idle.
  expect(confirm).toHaveBeenCalledTimes(Number(isHeldUp))
  expect(guard.isQuitting()).toBe(false)
})

test('Enter and Escape in a confirmation keep the recording', async () => {
  // Answers with the cancel button only if Enter and Escape lead to the same one, and otherwise
  // with 1, which means discard. Here both are 0, so `confirm` gives false; leaving both unset
  // would give 1 and fail.
  double.dialog.showMessageBox.mockImplementation(async ({ cancelId = -1, defaultId }) => ({
    response: cancelId === defaultId ? cancelId : 1,
  }))
  const options = { message: '', detail: '', cancelLabel: 'Cancel', confirmLabel: 'Discard' }

  expect(await newShell().dialogs.confirm(options)).toBe(false)
  // The order matters as much as the ids: with the labels swapped, button 0 would discard the
  // recording.
  expect(double.dialog.showMessageBox.mock.lastCall?.[0].buttons).toEqual(['Cancel', 'Discard'])
})

test('however often it is asked for, one file picker opens, and belongs to the window', async () => {
  const { dialogs, windows } = newShell()
  windows.create(OPTIONS)
  const options = { title: 'Import', filters: [] }
  double.dialog.showOpenDialog.mockResolvedValue({ filePaths: ['/a.mp3'] })

  // All three calls are made in one tick. The first raises the flag in `pick`, and the other two
  // get null without reaching Electron.
  const picked = await Promise.all([1, 2, 3].map(() => dialogs.pickFile(options)))

  expect(picked).toEqual(['/a.mp3', null, null])
  expect(double.dialog.showOpenDialog.mock.calls).toEqual([
    [double.BrowserWindow.last, { ...options, properties: ['openFile'] }],
  ])
  // Once the first picker has settled, the flag is down and the next request is served again.
  expect(await dialogs.pickFile(options)).toBe('/a.mp3')
})

test('a worker starts from outside the archive', () => {
  newShell().workers.start('asrWorker')

  expect(double.utilityProcess.fork.mock.lastCall?.[0]).toMatch(
    /app\.asar\.unpacked.out.main.asrWorker\.js$/,
  )
})

test('the tray shows an ampersand as it is, and a new status line in the menu that it has', () => {
  const icon = newShell().tray?.create({ normal: '', double: '' })
  const items = [{ kind: 'command' as const, label: 'R&D', run() {} }]

  icon?.setMenu([
    { kind: 'text', label: '00:01' },
    { kind: 'submenu', label: 'Q&A', items },
  ])
  icon?.relabelFirstItem('00:02')

  // The same menu object is installed twice: relabelling changes the existing menu and sets it
  // again, which Linux needs before it shows a changed item.
  const [first, second] = double.Tray.last.setContextMenu.mock.calls.flat()
  expect(second).toBe(first)
  // A single ampersand in a menu label marks an access key, so it is doubled to be shown, in
  // submenus too: `R&D` becomes `R&&D`.
  expect(second?.items).toMatchObject([
    { label: '00:02', enabled: false },
    { label: 'Q&&A', submenu: [{ label: 'R&&D' }] },
  ])
})

test('an open tray menu stays, and is brought up to date once it has closed', async () => {
  const icon = newShell().tray?.create({ normal: '', double: '' })
  icon?.setMenu([{ kind: 'text', label: '00:01' }])
  const { setContextMenu } = double.Tray.last
  const opened = setContextMenu.mock.lastCall?.[0]

  // From here until `menu-will-close` no menu may be installed, so the three changes below must
  // leave the count at one.
  opened?.emit('menu-will-show')
  icon?.relabelFirstItem('00:02')
  icon?.setMenu([{ kind: 'text', label: 'paused' }])
  icon?.relabelFirstItem('00:03')
  expect(setContextMenu).toHaveBeenCalledTimes(1)

  opened?.emit('menu-will-close')
  await vi.waitFor(() => expect(setContextMenu).toHaveBeenCalledTimes(2))
  // The last relabelling applies to the menu that was waiting: `paused` replaced the menu with
  // `00:02`, and its first item then became `00:03`.
  expect(setContextMenu.mock.lastCall?.[0].items).toMatchObject([{ label: '00:03' }])
})

test('on Windows the tray opens a menu that is current, and a left click opens Kelo', async () => {
  poseAs('win32')
  const icon = newShell().tray?.create({ normal: '', double: '' })
  const onActivated = vi.fn()
  icon?.onActivated(onActivated)
  // Runs on the right click and swaps `old` for `new`. The menu may pop up only after this promise
  // has settled, hence the wait below.
  icon?.onMenuWanted(async () => icon.setMenu([{ kind: 'text', label: 'new' }]))
  icon?.setMenu([{ kind: 'text', label: 'old' }])
  const { last: tray } = double.Tray

  tray.emit('click')
  expect(onActivated).toHaveBeenCalledOnce()
  tray.emit('right-click')
  await vi.waitFor(() => expect(tray.popUpContextMenu).toHaveBeenCalledOnce())

  expect(tray.popUpContextMenu.mock.lastCall?.[0].items).toMatchObject([{ label: 'new' }])
  // With a menu installed, Windows would report no right click.
  expect(tray.setContextMenu).not.toHaveBeenCalled()
})

test('a call into the page is a user gesture, and its argument stays data', async () => {
  // Pasted into the code unescaped, the quote and bracket would end the call and run the `throw`.
  // U+2028 is a line separator that JSON leaves as it is, though older JavaScript forbade it
  // inside a string.
  const argument = { project: '"); throw new Error(`\u2028' }
  await newShell().windows.create(OPTIONS).callPage('echo', argument)

  const [code = '', isGesture] =
    double.BrowserWindow.last.webContents.executeJavaScript.mock.lastCall ?? []
  expect(isGesture).toBe(true)
  // Runs the generated code in a context whose only added global is `echo`, so getting an equal
  // object back shows that the argument survived as data.
  expect(runInNewContext(code, { echo: structuredClone })).toEqual(argument)
  // When the page has no such function, the code gives undefined instead of throwing.
  expect(runInNewContext(code)).toBeUndefined()
})
