/*
 * Puts Electron's main-process modules behind the `Desktop` interface. Most calls go straight
 * through to Electron, while the pickers and the notifications keep state of their own. The open
 * and save pickers all run through `pick`, whose module-wide flag lets one of them be open at a
 * time; message and error boxes do not consult it. A caller cannot tell a cancelled picker from
 * one refused by the flag, as both give null or false.
 */
import {
  app,
  type BaseWindow,
  BrowserWindow,
  ClipboardItem,
  clipboard,
  dialog,
  Notification,
  nativeTheme,
  type OpenDialogOptions,
  shell,
  systemPreferences,
} from 'electron'
import type { Desktop, Dialogs, Notifications } from '../desktop.ts'
import { readMachineId } from '../machineId.ts'

/**
 * The two call shapes that Electron's open and save dialogs share, so that `pick` can take either
 * and infer its options and answer.
 */
interface Picker<Options, Answer> {
  (owner: BaseWindow, options: Options): Promise<Answer>
  (options: Options): Promise<Answer>
}

let isPicking = false

/** Undefined while another picker is open: a quick second click comes before the first has opened. */
async function pick<Options, Answer>(show: Picker<Options, Answer>, options: Options) {
  if (isPicking) return undefined
  // Set before anything is awaited, so a second call in the same tick already finds it.
  isPicking = true
  // The tray asks while the window is hidden, where a picker of its own would be hidden too.
  const owner = BrowserWindow.getFocusedWindow()
  try {
    // The `await` matters: returning the bare promise would run `finally`, and lower the flag,
    // while the picker is still open.
    return await (owner ? show(owner, options) : show(options))
  } finally {
    isPicking = false
  }
}

async function pickPath(options: OpenDialogOptions): Promise<string | null> {
  const answer = await pick(dialog.showOpenDialog, options)
  // A cancel leaves `filePaths` empty and a refused picker leaves `answer` undefined; both become
  // null.
  return answer?.filePaths[0] ?? null
}

const dialogs: Dialogs = {
  pickFile: (options) => pickPath({ ...options, properties: ['openFile'] }),
  pickFolder: (options) =>
    pickPath({ ...options, properties: ['openDirectory', 'createDirectory'] }),
  async saveFile(options, write) {
    const answer = await pick(dialog.showSaveDialog, options)
    if (!answer?.filePath) return false
    // The flag is down again by now, so a long write does not block other pickers. A failed write
    // rejects `saveFile`.
    await write(answer.filePath)
    return true
  },
  async confirm({ message, detail, cancelLabel, confirmLabel }, signal) {
    const buttons = [cancelLabel, confirmLabel]
    // Button 0 is the cancel button and answers Enter, Escape and an aborted `signal` alike, so
    // only choosing button 1 gives true.
    const options = { message, detail, buttons, defaultId: 0, cancelId: 0, signal }
    const { response } = await dialog.showMessageBox({ type: 'warning', ...options })
    return response === 1
  },
  showError: (title, detail) => dialog.showErrorBox(title, detail),
}

function createNotifications(): Notifications {
  // A notification that is garbage-collected no longer reports its click.
  const awaitingClick = new Set<Notification>()

  return {
    isSupported: () => Notification.isSupported(),
    show({ title, body, onClick }) {
      const notification = new Notification({ title, body })
      if (onClick) {
        awaitingClick.add(notification)
        notification.once('click', () => {
          awaitingClick.delete(notification)
          onClick()
        })
      }
      notification.show()
    },
  }
}

export function createElectronDesktop(): Desktop {
  return {
    dialogs,
    notifications: createNotifications(),
    machine: {
      platform: process.platform,
      osVersion: process.getSystemVersion(),
      arch: process.arch,
      preferredLanguages: () => app.getPreferredSystemLanguages(),
      prefersDark: () => nativeTheme.shouldUseDarkColors,
      hasDarkTaskbar: () => nativeTheme.shouldUseDarkColorsForSystemIntegratedUI,
      onThemeChanged: (listener) => nativeTheme.on('updated', listener),
      id: readMachineId,
    },
    clipboard: {
      writeText: (text) => clipboard.writeText(text),
      writeRich: ({ html, text }) =>
        clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': text })]),
    },
    opener: {
      openUrl: (url) => shell.openExternal(url),
      async openFolder(folder) {
        // `openPath` reports failure by resolving with a message instead of rejecting, so the
        // message is turned into the rejection that `Opener` promises.
        const refusal = await shell.openPath(folder)
        if (refusal) throw new Error(refusal)
      },
      showInFolder: (filePath) => shell.showItemInFolder(filePath),
    },
    loginItem: {
      isEnabled: () => app.getLoginItemSettings().openAtLogin,
      setEnabled: (openAtLogin) => app.setLoginItemSettings({ openAtLogin }),
    },
    microphone: {
      status: () => systemPreferences.getMediaAccessStatus('microphone'),
      requestAccess: () => systemPreferences.askForMediaAccess('microphone'),
    },
  }
}
