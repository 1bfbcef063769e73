import { createBridgeObjects } from '../../../bridge/objects.ts'
import type { PageObjects } from '../../../src/shared/api/index.ts'
import type { PushFn } from '../../../src/shared/channels/index.ts'
import { FakeAudio } from './fakeAudio.ts'

const pushListeners = new Map<string, (payload: unknown) => void>()

const NO_CALENDARS: Record<string, unknown> = {
  'kelo:calendar:listConnections': [],
  'kelo:calendar:listEvents': { occurrences: [], syncing: false },
  'kelo:calendar:listEventsForDay': { occurrences: [] },
}

/** The real bridge objects with no main process behind them: a request finds nothing. */
export const pageObjects: PageObjects = createBridgeObjects({
  platform: 'darwin',
  launchArguments: [],
  request: async (channel) => NO_CALENDARS[channel],
  send: () => {},
  onPush: (channel, listener) => pushListeners.set(channel, listener),
  pathForFile: (file) => `/dropped/${file.name}`,
})

/** Sends a push as the main process would. */
export const push: PushFn = (channel, ...payload) => pushListeners.get(channel)?.(payload[0])

/** The element behind the application's player. */
export const pageAudio = new FakeAudio()

/** Has to run before the page's modules load, since they look at the window at once. */
export function installFakePage(): void {
  Object.assign(window, pageObjects, {
    Audio: function Audio() {
      return pageAudio
    },
    // jsdom lays nothing out, so no size changes and no media query matches.
    ResizeObserver: class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
    matchMedia: () => Object.assign(new EventTarget(), { matches: false }),
  })
}
