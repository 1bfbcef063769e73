/*
 * Plays the operating system in memory. The code under test gets `desktop`, while the test holds
 * `user`, which changes the settings, scripts the answers to dialogs and reads what was asked.
 * Both sides share one `setup`, which is consulted at each call, so a change takes effect at once;
 * the platform alone is fixed at creation. Answers have to be scripted before their dialog opens,
 * unless that dialog is held.
 */
import type { Desktop, Notice } from '../../../src/main/shell/desktop.ts'
import { createListeners } from '../../../src/shared/listeners.ts'

export interface DesktopSetup {
  platform: NodeJS.Platform
  preferredLanguages: string[]
  prefersDark: boolean
  hasDarkTaskbar: boolean
  /** Null stands for a machine without one. */
  machineId: string | null
  notificationsSupported: boolean
  microphoneStatus: string
  /** What the user answers to the system's microphone prompt. */
  grantsMicrophone: boolean
  openAtLogin: boolean
  /** The calls that the system refuses. */
  failing: ('openUrl' | 'openFolder' | 'loginItem' | 'clipboard')[]
}

interface Answers {
  pickFile: string | null
  pickFolder: string | null
  saveFile: string | null
  confirm: boolean
}
export type DialogKind = keyof Answers
export type Answer = Answers[DialogKind]
/** "hold" keeps the dialog open until `answerHeld`. */
export type ScriptedAnswer = Answer | 'hold' | { fail: string }

/** Everything that Kelo has asked of the desktop, oldest first. */
export interface DesktopRecord {
  dialogs: ({ kind: DialogKind } & Record<string, unknown>)[]
  notifications: { title: string; body: string }[]
  clipboard: { text: string; html?: string }[]
  openedUrls: string[]
  openedFolders: string[]
  shownFiles: string[]
  microphonePrompts: number
  openAtLogin: boolean
}

const DEFAULT_SETUP: DesktopSetup = {
  platform: 'darwin',
  preferredLanguages: ['ru-RU'],
  prefersDark: false,
  hasDarkTaskbar: false,
  machineId: 'test-machine',
  notificationsSupported: true,
  microphoneStatus: 'granted',
  grantsMicrophone: true,
  openAtLogin: false,
  failing: [],
}

/** A desktop whose user is the test. A dialog that was given no answer is cancelled. */
export function createScriptedDesktop(overrides: Partial<DesktopSetup> = {}) {
  // A fresh object, because `change`, the login item and the microphone prompt all write to it.
  // The defaults stay untouched for the next desktop.
  const setup = { ...DEFAULT_SETUP, ...overrides }
  const scripted: { kind: DialogKind; answer: ScriptedAnswer }[] = []
  const held: { kind: DialogKind; resolve: (answer: Answer) => void }[] = []
  const notices: Notice[] = []
  const themeChanged = createListeners()
  // `openAtLogin` is left out because `setup` holds it; `seen` adds its current value.
  const record: Omit<DesktopRecord, 'openAtLogin'> = {
    dialogs: [],
    notifications: [],
    clipboard: [],
    openedUrls: [],
    openedFolders: [],
    shownFiles: [],
    microphonePrompts: 0,
  }

  // Removes what it returns, so an answer serves one dialog. From confirm, pickFile, confirm, a
  // request for "confirm" takes the first entry and leaves the other two in order.
  function takeFirst<T extends { kind: DialogKind }>(list: T[], kind: DialogKind): T | undefined {
    const index = list.findIndex((entry) => entry.kind === kind)
    return index < 0 ? undefined : list.splice(index, 1)[0]
  }

  async function ask(kind: DialogKind, options: object, signal?: AbortSignal): Promise<Answer> {
    // Recorded before the answer is looked up, so a dialog that fails or stays open is in the
    // record too.
    record.dialogs.push({ kind, ...options })
    const answer = takeFirst(scripted, kind)?.answer ?? null
    if (answer === 'hold') {
      const { promise, resolve } = Promise.withResolvers<Answer>()
      const dialog = { kind, resolve }
      held.push(dialog)
      signal?.addEventListener('abort', () => {
        // An answered dialog has already left the list. Without this check `indexOf` would give
        // -1, and `splice` would remove the last dialog held, which may be another one.
        if (held.includes(dialog)) held.splice(held.indexOf(dialog), 1)
        // Changes nothing if the dialog was answered before, since a promise settles once.
        resolve(null)
      })
      return promise
    }
    // `typeof null` is "object" as well, so a cancelled dialog has to be ruled out first.
    if (answer !== null && typeof answer === 'object') throw new Error(answer.fail)
    return answer
  }

  async function askForPath(kind: DialogKind, options: object) {
    const answer = await ask(kind, options)
    // A boolean scripted for a path dialog counts as cancelling it.
    return typeof answer === 'string' ? answer : null
  }

  // The callers are async functions, so this throw reaches the code under test as a rejected
  // promise. A refused call leaves no trace in the record.
  function unlessFailing(call: DesktopSetup['failing'][number], act: () => unknown) {
    if (setup.failing.includes(call)) throw new Error(`the system refused ${call}`)
    act()
  }

  const desktop: Desktop = {
    machine: {
      platform: setup.platform,
      osVersion: '15.1',
      arch: 'arm64',
      preferredLanguages: () => setup.preferredLanguages,
      prefersDark: () => setup.prefersDark,
      hasDarkTaskbar: () => setup.hasDarkTaskbar,
      onThemeChanged: themeChanged.add,
      id() {
        if (setup.machineId === null) throw new Error('no machine identifier')
        return setup.machineId
      },
    },
    dialogs: {
      pickFile: (options) => askForPath('pickFile', options),
      pickFolder: (options) => askForPath('pickFolder', options),
      async saveFile(options, write) {
        const filePath = await askForPath('saveFile', options)
        // The write is awaited before the result is given, so a failing `write` rejects the whole
        // call. After a cancel it is never called.
        if (filePath !== null) await write(filePath)
        return filePath !== null
      },
      // Anything but a scripted `true` is a refusal, including a dialog that was aborted.
      confirm: async (options, signal) => (await ask('confirm', options, signal)) === true,
      // The process ends right after this box, so a test can only read it in the log.
      showError: (title, detail) => console.error(`${title}: ${detail}`),
    },
    notifications: {
      isSupported: () => setup.notificationsSupported,
      show(notice) {
        // The notice itself is kept for its click handler. The record takes the two texts alone,
        // because `structuredClone` in `seen` would throw on a function.
        notices.push(notice)
        record.notifications.push({ title: notice.title, body: notice.body })
      },
    },
    clipboard: {
      writeText: async (text) => unlessFailing('clipboard', () => record.clipboard.push({ text })),
      writeRich: async (rich) => unlessFailing('clipboard', () => record.clipboard.push(rich)),
    },
    opener: {
      openUrl: async (url) => unlessFailing('openUrl', () => record.openedUrls.push(url)),
      openFolder: async (folder) =>
        unlessFailing('openFolder', () => record.openedFolders.push(folder)),
      showInFolder: (filePath) => record.shownFiles.push(filePath),
    },
    loginItem: {
      isEnabled: () => setup.openAtLogin,
      setEnabled: (openAtLogin) =>
        unlessFailing('loginItem', () => Object.assign(setup, { openAtLogin })),
    },
    microphone: {
      status: () => setup.microphoneStatus,
      async requestAccess() {
        record.microphonePrompts += 1
        // The answer also becomes the new status, so a later `status()` agrees with what the
        // prompt returned.
        setup.microphoneStatus = setup.grantsMicrophone ? 'granted' : 'denied'
        return setup.grantsMicrophone
      },
    },
  }

  const user = {
    change(changes: Partial<Omit<DesktopSetup, 'platform'>>): void {
      Object.assign(setup, changes)
      // Emitted after the assignment, so listeners that read the theme see the new values. The
      // presence of the key is enough, even if its value is the same.
      if ('prefersDark' in changes || 'hasDarkTaskbar' in changes) themeChanged.emit()
    },
    /** Scripts the next unanswered dialog of this kind. */
    willAnswer(kind: DialogKind, answer: ScriptedAnswer): void {
      scripted.push({ kind, answer })
    },
    // The oldest held dialog of this kind is answered first. An aborted one is no longer open and
    // cannot be answered.
    answerHeld(kind: DialogKind, answer: Answer): void {
      const dialog = takeFirst(held, kind)
      if (!dialog) throw new Error(`no ${kind} dialog is open`)
      dialog.resolve(answer)
    },
    clickLastNotification(): void {
      const notice = notices.at(-1)
      if (!notice) throw new Error('no notification was shown')
      notice.onClick?.()
    },
    // A copy, so a snapshot taken earlier does not change with later calls.
    seen: (): DesktopRecord => ({ ...structuredClone(record), openAtLogin: setup.openAtLogin }),
  }

  return { desktop, user }
}
