/** The slices that face the user and the machine rather than the page. */
export interface Desktop {
  machine: Machine
  dialogs: Dialogs
  notifications: Notifications
  clipboard: Clipboard
  opener: Opener
  loginItem: LoginItem
  microphone: Microphone
}

export interface Machine {
  platform: NodeJS.Platform
  /** Digits and dots, such as "15.1". */
  osVersion: string
  arch: string
  /** Most preferred first. */
  preferredLanguages(): string[]
  /** For applications. */
  prefersDark(): boolean
  /** On Windows the taskbar has a theme of its own. */
  hasDarkTaskbar(): boolean
  onThemeChanged(listener: () => void): void
  /** A stable identifier of this computer. Throws when it has none. */
  id(): string
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface OpenFileOptions {
  title: string
  filters: FileFilter[]
}

export interface SaveFileOptions extends OpenFileOptions {
  /** The file name to suggest. */
  defaultPath: string
}

export interface PickFolderOptions {
  title: string
  defaultPath: string
}

/** A warning with two buttons. The first is the default, and closing the box counts as it. */
export interface ConfirmOptions {
  message: string
  detail: string
  cancelLabel: string
  confirmLabel: string
}

export interface Dialogs {
  /** Null when the user cancels. */
  pickFile(options: OpenFileOptions): Promise<string | null>
  /** Null when the user cancels. */
  pickFolder(options: PickFolderOptions): Promise<string | null>
  /** Asks where to save and has `write` put the file there. False when the user cancels. */
  saveFile(options: SaveFileOptions, write: (filePath: string) => Promise<void>): Promise<boolean>
  /** Aborting `signal` closes the box, where the host can. */
  confirm(options: ConfirmOptions, signal?: AbortSignal): Promise<boolean>
  /** Works before there is a window, and returns once the user has seen it. */
  showError(title: string, detail: string): void
}

export interface Notice {
  title: string
  body: string
  onClick?: () => void
}

export interface Notifications {
  isSupported(): boolean
  show(notice: Notice): void
}

export interface Clipboard {
  writeText(text: string): Promise<void>
  /** Both forms in one write, so that the pasting program picks the one it understands. */
  writeRich(content: { html: string; text: string }): Promise<void>
}

export interface Opener {
  /** Hands an address to the system's handler for it. Rejects when the system refuses. */
  openUrl(url: string): Promise<void>
  /** Opens the folder itself in the file manager. Rejects with the system's reason. */
  openFolder(folder: string): Promise<void>
  showInFolder(filePath: string): void
}

export interface LoginItem {
  isEnabled(): boolean
  setEnabled(enabled: boolean): void
}

/** The operating system's microphone gate. */
export interface Microphone {
  /** The system's own word for it. Only macOS and Windows have one. */
  status(): string
  /** Shows the system's prompt. Only macOS has one. */
  requestAccess(): Promise<boolean>
}
