import path from 'node:path'
import { PINS_FILE_NAME } from './pins.ts'

export interface ModelSettings {
  /** The download source, without a trailing slash; empty when there is none. */
  modelsBase: string
  /** A folder of ready models, read before the download folder. */
  overrideDir?: string
  /** Replaces the built-in pins if it exists. */
  pinsFile?: string
}

interface ModelSettingsInput {
  env: Readonly<Record<string, string | undefined>>
  /** The download base fixed at build time. */
  bakedBase: string
  bakedPinsFile?: string
  isPackaged: boolean
}

/** A packaged build takes neither its download source nor its pins from the environment. */
export function resolveModelSettings({
  env,
  bakedBase,
  bakedPinsFile,
  isPackaged,
}: ModelSettingsInput): ModelSettings {
  const base = (!isPackaged && env.KELO_MODELS_BASE_URL) || bakedBase
  const overrideDir = env.KELO_MODELS_DIR || undefined
  return {
    modelsBase: base.replace(/\/+$/, ''),
    overrideDir,
    pinsFile: overrideDir && !isPackaged ? path.join(overrideDir, PINS_FILE_NAME) : bakedPinsFile,
  }
}
