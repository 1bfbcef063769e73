import fs from 'node:fs'
import path from 'node:path'
import type { Content } from '../../src/main/models/download/downloadFile.ts'
import { buildManifests } from '../../src/main/models/manifest.ts'
import {
  builtInPins,
  type ModelPins,
  PINS_FILE_NAME,
  readPinsFile,
} from '../../src/main/models/pins.ts'
import { manifestComplete, sha256File } from '../../src/main/models/verify.ts'
import { writeFileAtomic } from '../../src/main/util/atomicFile.ts'

/** The git-ignored folder of the real models. */
export const MODELS_DIR = path.join(import.meta.dirname, '../../models')

/** The pins by which an unpackaged Kelo would judge this folder. */
export function pinsInForce(root: string): ModelPins {
  return readPinsFile(path.join(root, PINS_FILE_NAME)) ?? builtInPins()
}

/** By names and sizes. Kelo itself judges the content. */
export function holdsAllModels(root: string): boolean {
  const manifests = Object.values(buildManifests('', pinsInForce(root)))
  return manifests.every((manifest) => manifestComplete(root, manifest))
}

export function writePinsFile(file: string, pins: ModelPins): Promise<void> {
  return writeFileAtomic(file, `${JSON.stringify(pins, null, 2)}\n`)
}

export async function measureFile(file: string): Promise<Content> {
  return { bytes: fs.statSync(file).size, sha256: await sha256File(file) }
}
