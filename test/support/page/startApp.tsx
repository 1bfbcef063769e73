import { act, render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { type Mocked, onTestFinished, vi } from 'vitest'
import { resetElapsedSec } from '../../../src/renderer/src/audio/recordingClock.ts'
import { type KeloBridge, kelo } from '../../../src/renderer/src/kelo.ts'
import { playback } from '../../../src/renderer/src/playback/playback.ts'
import type { StoredState } from '../../../src/renderer/src/state/appState.ts'
import { createApp } from '../../../src/renderer/src/state/createApp.ts'
import { AppContext } from '../../../src/renderer/src/state/useApp.ts'
import { someSettings } from '../builders.ts'
import { pageObjects } from './fakePage.ts'

export interface AppSetup {
  /** The main process's answers. By default: a returning guest, no meetings, the models ready. */
  api?: Partial<KeloBridge>
  /** Set once the start-up has settled. */
  state?: Partial<StoredState>
}

const DEFAULT_API: Partial<KeloBridge> = {
  getAuth: async () => null,
  getSettings: async () => someSettings(),
  getModelStatus: async () => ({ state: 'ready', progress: 100 }),
  startModelDownload: () => new Promise(() => {}),
  listMeetings: async () => [],
  listTasks: async () => [],
  listProjects: async () => [],
  listTemplates: async () => [],
}

/** Lets every answer that is ready arrive and be drawn. It works under fake timers too. */
export async function settle(): Promise<void> {
  await act(async () => {})
}

function scriptApi(api: Partial<KeloBridge> = {}): Mocked<KeloBridge> {
  const answers: Record<string, unknown> = { ...DEFAULT_API, ...api }
  for (const name of Object.keys(kelo)) {
    const answer = answers[name]
    Reflect.set(
      kelo,
      name,
      vi.fn(typeof answer === 'function' ? answer.bind(null) : async () => {}),
    )
  }
  vi.spyOn(pageObjects.keloUpdater, 'getStatus').mockResolvedValue({ state: 'idle' })
  return vi.mocked(kelo)
}

/** The application's real state over a scripted `kelo`, started, and stopped with the test. */
export async function startApp({ api, state = {} }: AppSetup = {}) {
  const mocks = scriptApi(api)
  const app = createApp()
  const stop = app.start()
  onTestFinished(() => {
    stop()
    playback.stop()
    playback.setCaptureBlocked(false)
    resetElapsedSec()
    localStorage.clear()
  })
  await settle()
  app.store.set(state)

  return {
    ...app,
    stop,
    /** Every member is a mock function. */
    kelo: mocks,
    state: app.store.get,
    /** The usage events so far, each as `[name]` or `[name, params]`. */
    events: () => mocks.trackEvent.mock.calls,
  }
}

/** Draws `ui` inside an application, which by default is never started. */
export const renderIn = (ui: ReactNode, app = createApp()) =>
  render(ui, {
    wrapper: ({ children }) => <AppContext value={app}>{children}</AppContext>,
  })

/** Draws `ui` inside a started application. */
export async function renderWithApp(ui: ReactNode, setup?: AppSetup) {
  const app = await startApp(setup)
  const view = renderIn(ui, app)
  await settle()
  return { ...app, view }
}
