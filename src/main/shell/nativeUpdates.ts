/** What the feed's manifest says about a release. */
export interface UpdateInfo {
  version: string
  files?: { url: string }[]
  /** The single file of an older manifest. */
  path?: string
}

export interface NativeUpdaterEvents {
  checking(): void
  available(info: UpdateInfo): void
  notAvailable(): void
  progress(percent: number): void
  /** Also when the file was found in the download cache. */
  downloaded(info: UpdateInfo & { downloadedFile?: string }): void
  /** A cancelled download ends in this, never in `failed`. */
  cancelled(): void
  failed(error: Error): void
}

export interface NativeUpdaterOptions {
  settings: {
    autoDownload: boolean
    autoInstallOnAppQuit: boolean
    allowDowngrade: boolean
    disableWebInstaller: boolean
  }
  events: NativeUpdaterEvents
  /**
   * Replaces Windows' own test of a fresh download; a reason rejects the file. It is not asked
   * about a cached file, nor at all when `app-update.yml` names no publisher.
   */
  rejectInstaller?(filePath: string): Promise<string | null>
}

export interface NativeUpdater {
  checkForUpdates(): Promise<unknown>
  /** The outcome arrives as an event. */
  download(): { cancel(): void }
  quitAndInstall(): void
}

/** The means to replace the running application with a newer one. */
export interface NativeUpdates {
  open(options: NativeUpdaterOptions): NativeUpdater
  executablePath: string
  /** macOS only. Asks the user, then relaunches from the Applications folder. */
  moveToApplications(): void
}
