/*
 * Puts Kelo in the system tray and passes recording reports on to it, with callbacks from the
 * context that let the tray reach the window, open meetings and files, and quit.
 */
import type { KeloMain } from '../keloApi/contract.ts'
import { createTray } from '../tray/tray.ts'
import type { AppContext } from './context.ts'

/** Kelo is usable without its tray, so a failure here does not stop the start. */
export function showTray(context: AppContext, kelo: KeloMain): void {
  const { shell, translator, window, outsideRequests, recording } = context
  if (!shell.tray || shell.machine.platform === 'linux') return

  try {
    const tray = createTray({
      systemTray: shell.tray,
      machine: shell.machine,
      dialogs: shell.dialogs,
      api: kelo.api,
      // The async wrapper turns a thrown exception into a rejected promise.
      newestTitles: async (count) => kelo.newestTitles(count),
      translator,
      untilNextRecording: recording.untilNextRecording,
      window,
      openMeetingInMain: outsideRequests.openMeetingInMain,
      openFileInMain: outsideRequests.openFileInMain,
      quit: shell.lifecycle.quit,
    })
    // Subscribes only once the tray exists, so a failed creation leaves no listener behind.
    recording.onReport(tray.onRecordingStatusChanged)
  } catch (error) {
    console.error('Kelo: failed to create tray icon', error)
  }
}
