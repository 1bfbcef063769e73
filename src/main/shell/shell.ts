import type { LookupAddress } from 'node:dns'
import type { ClientRequest, IncomingMessage } from 'node:http'
import type { RequestOptions } from 'node:https'
import type { Unsubscribe } from '../../shared/listeners.ts'
import type { AppMenu } from './appMenu.ts'
import type { Desktop } from './desktop.ts'
import type { NativeUpdates } from './nativeUpdates.ts'
import type { SystemTray } from './systemTray.ts'

/**
 * Everything that Kelo asks of the desktop. There are two hosts: Electron, which ships, and a
 * browser host for wherever Electron is missing. A module takes only the slices that it uses.
 */
export interface Shell extends Desktop {
  program: Program
  paths: Paths
  lifecycle: Lifecycle
  crashes: Crashes
  windows: Windows
  schemes: Schemes
  capture: Capture
  requests: Requests
  secrets: Secrets
  network: Network
  workers: Workers
  /** Absent where the page already has one from its browser. */
  menu?: AppMenu
  /** Absent where the host has no menu bar or notification area to live in. */
  tray?: SystemTray
  /** Absent where the host cannot replace the application. */
  updates?: NativeUpdates
}

export interface Program {
  isPackaged: boolean
  /** The host's own executable was started with the application's folder as its first argument. */
  isDevelopmentLaunch: boolean
  runtime: { name: string; version: string }
  launch: Launch
  setName(name: string): void
  disableHardwareAcceleration(): void
  /** Makes this program the handler of a URL scheme, unless it is already. */
  claimLinks(scheme: string, command?: { executable: string; args: string[] }): void
}

export interface Launch {
  /** The executable first, as the operating system gave it. */
  argv: string[]
  workingDirectory: string
}

export interface Paths {
  appData(): string
  userData(): string
  setUserData(folder: string): void
  /** This profile's own, for what a start may delete. */
  temp(): string
  /** The system's folder, in which older versions of this host left their recordings. */
  formerTemp?(): string
  downloads(): string
  /** Where a packaged build keeps the files that are not code. */
  resources: string
  /** The folder of the main bundle; the UI and the bridge lie beside it. */
  mainCode: string
  /** The FFmpeg that runs on this machine, if there is one. */
  ffmpeg(): string | undefined
}

export interface Cancellable {
  preventDefault(): void
}

/** Listeners of one event run in the order in which they were added. */
export interface Lifecycle {
  /** False when another process runs on this user-data folder; that one gets this launch. */
  claimSingleInstance(): Promise<boolean>
  whenReady(): Promise<void>
  onSecondLaunch(listener: (launch: Launch) => void): void
  onActivate(listener: () => void): void
  onUrlOpened(listener: (url: string) => void): void
  onFileOpened(listener: (filePath: string) => void): void

  /** A quit raises "quit requested", closes the windows, then raises "about to quit" and "quit". */
  quit(): void
  onQuitRequested(listener: (event: Cancellable) => void): void
  onAboutToQuit(listener: (event: Cancellable) => void): Unsubscribe
  onQuit(listener: (exitCode: number) => void): void
  /** The native updater is about to close the windows. */
  onUpdateQuit(listener: () => void): void
  /** Windows logs off or shuts down with none of those events; cancelling this one delays it. */
  onSessionEnding(listener: (event: Cancellable) => void): void
  /** Ends the process at once, and raises nothing. */
  exit(exitCode: number): void
}

export interface ProcessDeath {
  reason: string
  exitCode: number
}

export interface ChildDeath extends ProcessDeath {
  type: string
  name?: string
  serviceName?: string
}

export interface Crashes {
  /** Keeps native crash dumps on this machine; nothing is uploaded. */
  startReporter(): void
  onPageGone(listener: (death: ProcessDeath) => void): void
  onChildGone(listener: (death: ChildDeath) => void): void
  onUncaughtError(listener: (error: unknown) => void): void
  onUnhandledRejection(listener: (reason: unknown) => void): void
}

export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

export interface WindowOptions {
  title: string
  size: { width: number; height: number }
  minSize: { width: number; height: number }
  backgroundColor: string
  macButtonPosition: { x: number; y: number }
  titleBarOverlay?: TitleBarOverlay
  /** Launch arguments of the page's process, which the bridge reads. */
  pageArguments: string[]
  allowNavigation(url: string): boolean
}

export type WindowEvent =
  'loaded' | 'navigationStarted' | 'pageGone' | 'shown' | 'focused' | 'closed'

/** A window without a title bar, whose page is sandboxed and can neither retitle it nor open others. */
export interface AppWindow {
  load(url: string): Promise<void>
  push(channel: string, payload?: unknown): void
  /** Calls a global function of the page as a user's gesture. Undefined when there is none. */
  callPage(name: string, argument: object): Promise<unknown>
  /** Restores the window if it is minimised, shows it and focuses it. */
  bringForward(): void
  hide(): void
  close(): void
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  on(event: WindowEvent, listener: () => void): void
  onCloseRequested(listener: (event: Cancellable) => void): void
}

export interface Windows {
  create(options: WindowOptions): AppWindow
}

export interface SchemePrivileges {
  standard: boolean
  secure: boolean
  stream: boolean
  supportFetchAPI: boolean
  corsEnabled: boolean
}

export type SchemeHandler = (request: Request) => Promise<Response>

export interface Schemes {
  /** Once, before the shell is ready. */
  declare(schemes: { scheme: string; privileges: SchemePrivileges }[]): void
  serve(scheme: string, handler: SchemeHandler): void
}

export interface ScreenSource {
  id: string
  name: string
}

export interface PermissionRequest {
  permission: string
  /** Null when the page that asks is in no window of ours. */
  window: AppWindow | null
}

export interface Capture {
  onPermissionRequest(isGranted: (request: PermissionRequest) => boolean): void
  /** The page is answered with the system's sound, and with the chosen screen if there is one. */
  onDisplayMediaRequest(chooseScreen: () => Promise<ScreenSource | undefined>): void
  listScreens(): Promise<ScreenSource[]>
}

export interface Sender {
  /** The origin that the sending frame was loaded from; null without a frame. */
  origin: string | null
}

/** Tells pages apart where several can be open at once. */
export interface OpenPage {
  isOpen(): boolean
}

/** The main process's end of the line to the page. Pushes go through the window. */
export interface Requests {
  /** Answers a request channel. Of a failure, only the message reaches the page. */
  handle(channel: string, handler: (sender: Sender, payload: unknown) => unknown): void
  /** Listens on a one-way channel. */
  listen(
    channel: string,
    listener: (sender: Sender, payload: unknown, page?: OpenPage) => void,
  ): void
}

/** The operating system's encrypted store. It keeps the key; callers keep the bytes. */
export interface Secrets {
  isAvailable(): boolean
  /** Throws when the store is unavailable. */
  encrypt(text: string): Uint8Array
  /** Throws when the store is unavailable or the bytes are not its own. */
  decrypt(bytes: Uint8Array): string
}

/** The way to servers whose addresses the user types. The caller decides which may be reached. */
export interface Network {
  /** Every address of the host, in the resolver's own order. */
  lookup(host: string): Promise<LookupAddress[]>
  /** Starts one HTTPS exchange, resolving and connecting as the options say. */
  request(options: RequestOptions, onResponse: (response: IncomingMessage) => void): ClientRequest
}

export type WorkerEntry = 'asrWorker' | 'diarWorker' | 'embeddingWorker'

export interface WorkerProcess {
  post(message: unknown): void
  onMessage(listener: (message: unknown) => void): void
  /** Called once, also when the process was killed or could not start. */
  onExit(listener: (code: number | null) => void): void
  kill(): void
}

export interface Workers {
  start(entry: WorkerEntry): WorkerProcess
}
