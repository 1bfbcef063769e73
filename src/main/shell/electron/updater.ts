import electronUpdater, { type AppUpdater } from 'electron-updater'
import type { NativeUpdater, NativeUpdaterOptions } from '../nativeUpdates.ts'

/** For staged releases, the updater would name this installation for good and tell so at each check. */
function withholdIdentifier(updater: AppUpdater): void {
  // The library keeps both members to itself and offers no setting for them.
  Object.assign(updater, {
    getOrCreateStagingUserId: async () => '',
    computeFinalHeaders: ({ 'x-user-staging-id': _, ...headers }: Record<string, string>) =>
      headers,
  })
}

export function adaptUpdater(updater: AppUpdater, options: NativeUpdaterOptions): NativeUpdater {
  const { settings, events, rejectInstaller } = options
  Object.assign(updater, settings satisfies Partial<AppUpdater>)
  withholdIdentifier(updater)
  if (rejectInstaller && updater instanceof electronUpdater.NsisUpdater) {
    updater.verifyUpdateCodeSignature = (_publishers, filePath) => rejectInstaller(filePath)
  }

  updater.on('checking-for-update', events.checking)
  updater.on('update-available', events.available)
  updater.on('update-not-available', events.notAvailable)
  updater.on('download-progress', ({ percent }) => events.progress(percent))
  updater.on('update-downloaded', events.downloaded)
  updater.on('update-cancelled', events.cancelled)
  updater.on('error', events.failed)

  return {
    checkForUpdates: () => updater.checkForUpdates(),
    download() {
      const token = new electronUpdater.CancellationToken()
      try {
        // A failure or a cancellation has already been reported as an event.
        updater.downloadUpdate(token).catch(() => {})
      } catch (cause) {
        // So ends a manifest that names no files.
        events.failed(new Error('the update cannot be downloaded', { cause }))
      }
      return token
    },
    quitAndInstall: () => updater.quitAndInstall(),
  }
}

/** Reading `autoUpdater` creates it, so that is left until a run wants updates. */
export function openAutoUpdater(options: NativeUpdaterOptions): NativeUpdater {
  return adaptUpdater(electronUpdater.autoUpdater, options)
}
