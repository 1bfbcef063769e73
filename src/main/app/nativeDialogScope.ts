import { createListeners, guarded, type Unsubscribe } from '../../shared/listeners.ts'
import type { Dialogs } from '../shell/desktop.ts'

/** Counts the native dialogs that are open, so that announcements can stay away meanwhile. */
export interface NativeDialogScope {
  /** The host's dialogs, counted. The rest of the main process is handed only these. */
  dialogs: Dialogs
  getNativeDialogCount(): number
  subscribeNativeDialogs(listener: (count: number) => void): Unsubscribe
}

export function createNativeDialogScope(dialogs: Dialogs): NativeDialogScope {
  const listeners = createListeners<[count: number]>()
  let count = 0

  async function withNativeDialog<T>(operation: () => Promise<T>): Promise<T> {
    count += 1
    listeners.emit(count)
    try {
      return await operation()
    } finally {
      count -= 1
      listeners.emit(count)
    }
  }

  return {
    dialogs: {
      pickFile: (options) => withNativeDialog(() => dialogs.pickFile(options)),
      pickFolder: (options) => withNativeDialog(() => dialogs.pickFolder(options)),
      saveFile: (options, write) => withNativeDialog(() => dialogs.saveFile(options, write)),
      confirm: (options, signal) => withNativeDialog(() => dialogs.confirm(options, signal)),
      showError: (title, detail) => dialogs.showError(title, detail),
    },
    getNativeDialogCount: () => count,
    subscribeNativeDialogs: (listener) =>
      listeners.add(guarded(listener, 'Kelo: native dialog notification failed')),
  }
}
