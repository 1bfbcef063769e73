import path from 'node:path'
import { RENDERER_HOST } from './schemes/appScheme.ts'

export type Environment = Readonly<Record<string, string | undefined>>

/** The values that are fixed when the application is built. An unset one is the empty text. */
export interface BuildSettings {
  version: string
  apiBaseUrl: string
  modelsBaseUrl: string
  /** Replaces the built-in pins, for a build that is made for other models. */
  modelPinsFile?: string
  updatePublicKeys: string[]
  supportEmail: string
  partnershipUrl: string
}

export function userDataFolder(env: Environment, appData: () => string): string {
  return env.KELO_USER_DATA_DIR || path.join(appData(), 'kelo')
}

/** A run on a profile of its own draws without the graphics processor and never updates. */
export function isIsolatedRun(env: Environment): boolean {
  return Boolean(env.KELO_USER_DATA_DIR)
}

/** Never in a packaged build, where it would give an outside page the channels and the microphone. */
export function devServerUrl(env: Environment, isPackaged: boolean): string | undefined {
  return (!isPackaged && env.KELO_DEV_SERVER_URL) || undefined
}

export function rendererEntry(env: Environment, isPackaged: boolean): string {
  return devServerUrl(env, isPackaged) ?? `${RENDERER_HOST}/index.html`
}

export function e2eSeedEnabled(env: Environment, isPackaged: boolean): boolean {
  return !isPackaged && env.KELO_E2E_SEED === '1'
}

const SIMULATE_UPDATE_QUIT_MODES = ['1', 'noop', 'hold'] as const
/** The install quits ("1"), does nothing ("noop"), or closes the window and hangs ("hold"). */
export type SimulateUpdateQuitMode = (typeof SIMULATE_UPDATE_QUIT_MODES)[number]

export function simulateUpdateQuitMode(env: Environment): SimulateUpdateQuitMode | undefined {
  return SIMULATE_UPDATE_QUIT_MODES.find((mode) => mode === env.KELO_SIMULATE_UPDATE_QUIT)
}
