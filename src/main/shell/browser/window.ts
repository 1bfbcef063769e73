import { createListeners } from '../../../shared/listeners.ts'
import type { AppWindow, Cancellable, WindowEvent, WindowOptions } from '../shell.ts'
import { raise } from './cancellable.ts'

interface WindowDeps {
  options: WindowOptions
  push(channel: string, payload: unknown): void
  callPage: AppWindow['callPage']
  /** Has the user's browser show the page. */
  open(): void
  hasPage(): boolean
}

/** A browser tab cannot be hidden or closed from outside, so this keeps what a window would show. */
export function createTabWindow({ options, push, callPage, open, hasPage }: WindowDeps) {
  const events = createListeners<[WindowEvent]>()
  const closeRequested = createListeners<[Cancellable]>()
  const state = {
    url: undefined as string | undefined,
    visible: true,
    closed: false,
    timesBroughtForward: 0,
    titleBarOverlay: options.titleBarOverlay,
  }

  /** True when the window is closed afterwards. */
  function requestClose(): boolean {
    if (!state.closed && raise(closeRequested)) {
      Object.assign(state, { closed: true, visible: false })
      events.emit('closed')
    }
    return state.closed
  }

  const window: AppWindow = {
    async load(url) {
      state.url = url
      open()
    },
    push,
    callPage,
    bringForward() {
      // The user has closed the tab, and a second launch is their way back.
      if (!hasPage()) open()
      state.visible = true
      state.timesBroughtForward += 1
      events.emit('shown')
      events.emit('focused')
    },
    hide() {
      state.visible = false
    },
    close: requestClose,
    setTitleBarOverlay(overlay) {
      state.titleBarOverlay = overlay
    },
    on: (wanted, listener) => events.add((event) => event === wanted && listener()),
    onCloseRequested: closeRequested.add,
  }

  return { window, options, state, requestClose, raise: events.emit }
}

export type TabWindow = ReturnType<typeof createTabWindow>
