/*
 * Owns the application's window and the life of the page in it. Closing normally hides the window,
 * and a page whose process is lost is loaded again after a pause or as soon as the window gets
 * focus. `open` creates the window, attaches the listeners and starts the first load; before that,
 * and after the window is destroyed, most methods do nothing. The variables `window`, `hasLoaded`
 * and `isPageGone` carry the state that the returned methods and the event listeners share.
 */
import type { ResolvedTheme } from '@kelo/shared-types'
import type { PushFn } from '../../shared/channels/index.ts'
import { createListeners } from '../../shared/listeners.ts'
import { closeAction } from '../quit/decisions.ts'
import type { Settings } from '../settings/settings.ts'
import type { AppWindow, Cancellable, Shell, WindowEvent } from '../shell/shell.ts'
import type { Translator } from '../texts/translator.ts'
import { maybeNotifyTrayHide } from './trayHideNotice.ts'
import { startupWindowTheme, TITLE_BAR_OVERLAY, WINDOW_BG } from './windowTheme.ts'

interface MainWindowDeps {
  shell: Pick<Shell, 'windows' | 'machine' | 'notifications'>
  settings: Settings
  t: Translator['t']
  displayName: string
  pageUrl: string
  pageArguments: string[]
  isQuitting(): boolean
}

const RECORDING_COMMANDS = {
  stop: 'kelo:trayRequestStop',
  pause: 'kelo:trayRequestPause',
  resume: 'kelo:trayRequestResume',
  cancel: 'kelo:trayRequestCancel',
} as const

/** Else a page that crashes as it loads would keep the machine busy. */
const LEAST_MS_BETWEEN_LOADS = 5000

/** Scheme, host and port. `URL.origin` will not do: it is "null" for a scheme of our own. */
export function originOf(url: string): string | undefined {
  const parsed = URL.parse(url)
  return parsed ? `${parsed.protocol}//${parsed.host}` : undefined
}

/** The one window. It is created once; closing hides it, and only a quit destroys it. */
export function createMainWindow(deps: MainWindowDeps) {
  const { shell, settings, t, displayName, pageUrl } = deps
  const hasOverlay = shell.machine.platform === 'win32'
  const loadEnds = createListeners()
  // Listeners that were added before `open`, kept until there is a window to attach them to.
  const subscriptions: Parameters<AppWindow['on']>[] = []
  let window: AppWindow | null = null
  let hasLoaded = false
  // Marks a lost page that nobody has begun to load again. It is apart from `hasLoaded`, which is
  // also false during an ordinary first load.
  let isPageGone = false
  let loadedAt = 0

  function onCloseRequested(event: Cancellable): void {
    // Returning without `preventDefault` lets the window really close.
    if (closeAction(deps.isQuitting()) === 'destroy') return
    event.preventDefault()
    push('kelo:leaving')
    window?.hide()
    maybeNotifyTrayHide(shell, settings, { title: displayName, body: t('trayHideNoticeBody') })
  }

  function onLoaded(): void {
    // Repeated 'loaded' events count once, until a lost page resets the flag.
    if (hasLoaded) return
    hasLoaded = true
    loadEnds.emit()
  }

  function load(): void {
    // Cleared before loading, so that a timer and a focus that both want the page back cause one
    // load between them.
    isPageGone = false
    // A monotonic clock, so a change of the system's time cannot stretch or cut the pause.
    loadedAt = performance.now()
    window?.load(pageUrl).catch((error) => console.error('Kelo: failed to load renderer', error))
  }

  function onPageGone(): void {
    // While quitting, a page that goes away is expected and must not be brought back.
    if (deps.isQuitting()) return
    hasLoaded = false
    isPageGone = true
    const sinceLoad = performance.now() - loadedAt
    // A page lost 1200 ms after its load waits another 3800 ms; one lost after a minute is loaded
    // with no delay.
    setTimeout(loadIfGone, Math.max(0, LEAST_MS_BETWEEN_LOADS - sinceLoad))
  }

  function loadIfGone(): void {
    if (isPageGone) load()
  }

  function open(): void {
    const theme = startupWindowTheme(settings.read().uiTheme, shell.machine.prefersDark())
    window = shell.windows.create({
      title: displayName,
      size: { width: 1280, height: 800 },
      minSize: { width: 620, height: 560 },
      backgroundColor: WINDOW_BG[theme],
      macButtonPosition: { x: 14, y: 16 },
      titleBarOverlay: hasOverlay ? TITLE_BAR_OVERLAY[theme] : undefined,
      pageArguments: deps.pageArguments,
      // The page may move only within its own origin. The check with `canParse` matters because
      // two unparsable addresses would both give undefined and so count as equal.
      allowNavigation: (url) => URL.canParse(url) && originOf(url) === originOf(pageUrl),
    })
    window.onCloseRequested(onCloseRequested)
    window.on('loaded', onLoaded)
    window.on('pageGone', onPageGone)
    // A user who turns to the window gets the lost page back at once, without waiting for the
    // timer.
    window.on('focused', loadIfGone)
    window.on('closed', () => {
      window = null
    })
    // Attached before `load`, so that early subscribers miss nothing of the first load.
    for (const subscription of subscriptions) window.on(...subscription)
    load()
  }

  /** Without a window a push is dropped. */
  const push: PushFn = (channel, ...[payload]) => window?.push(channel, payload)

  return {
    open,
    push,
    /** Calls back once, when the page that is loading can be reached. */
    onceLoaded(listener: () => void): void {
      // Fires at the next load to finish. If the page is already loaded, that would be the one
      // after a crash, so ask `state` first.
      const unsubscribe = loadEnds.add(() => {
        unsubscribe()
        listener()
      })
    },
    // Compares with the current window, so a window that was destroyed no longer matches.
    is: (other: AppWindow) => other === window,
    focus(): void {
      window?.bringForward()
      loadIfGone()
    },
    close: (): void => window?.close(),
    // Being async, it gives a promise even without a window, and that one resolves to undefined.
    callPage: async (name: string, argument: object) => window?.callPage(name, argument),

    /** May be called before the window is open. */
    on(event: WindowEvent, listener: () => void): void {
      if (window) window.on(event, listener)
      else subscriptions.push([event, listener])
    },

    state(): 'absent' | 'loading' | 'loaded' {
      if (!window) return 'absent'
      // A lost page counts as 'loading' from the moment it is gone, even while the pause still
      // runs.
      return hasLoaded ? 'loaded' : 'loading'
    },

    /** Never held back: a recording can only be running in a page that has loaded. */
    sendRecordingCommand(command: keyof typeof RECORDING_COMMANDS): void {
      if (window) push(RECORDING_COMMANDS[command])
      else console.error(`Kelo: tray ${command}-recording requested with no window`)
    },

    applyTitleBarTheme(theme: ResolvedTheme): void {
      // Does nothing where the window was created without an overlay, that is, anywhere but on
      // Windows.
      if (hasOverlay) window?.setTitleBarOverlay(TITLE_BAR_OVERLAY[theme])
    },
  }
}

export type MainWindow = ReturnType<typeof createMainWindow>
