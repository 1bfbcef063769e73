import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { MODEL_LAYOUT, MODEL_NAMES, perModel } from '../../../src/main/models/layout.ts'
import { buildManifests, manifestFingerprint } from '../../../src/main/models/manifest.ts'
import { type ModelPins, PINS_FILE_NAME, readPinsFile } from '../../../src/main/models/pins.ts'
import { cachedFolder } from '../cachedFolder.ts'
import { writeAsrModel } from './asrModel.ts'
import { writeDiarModel } from './diarModel.ts'
import { writeEmbeddingModel } from './embeddingModel.ts'

const WRITERS = { asr: writeAsrModel, diar: writeDiarModel, embedding: writeEmbeddingModel }
const SOURCES = [
  ...fs.globSync('*.ts', { cwd: import.meta.dirname }).sort(),
  '../../../src/main/models/layout.ts',
  '../../../src/main/models/manifest.ts',
].map((file) => path.join(import.meta.dirname, file))

/**
 * The three generated models with their pins, shared by all tests: for reading only. They are
 * marked as verified, so that no launch writes there and each finds them in the same state.
 */
export function generatedModelsDir(): string {
  return cachedFolder('models', SOURCES, generate)
}

/** Fills `root` with models that nobody has verified yet, fit for `KELO_MODELS_DIR`. Returns it. */
export function writeGeneratedModels(root: string): string {
  fs.cpSync(generatedModelsDir(), root, { recursive: true })
  for (const model of MODEL_NAMES) fs.rmSync(path.join(root, MODEL_LAYOUT[model].marker))
  return root
}

/** Puts the pins alone into `root`: as `KELO_MODELS_DIR`, it leaves the models to be downloaded. */
export function writeGeneratedPins(root: string): string {
  fs.cpSync(path.join(generatedModelsDir(), PINS_FILE_NAME), path.join(root, PINS_FILE_NAME))
  return root
}

export function generatedPins(): ModelPins {
  const pins = readPinsFile(path.join(generatedModelsDir(), PINS_FILE_NAME))
  if (pins === null) throw new Error('The generated models have lost their pins')
  return pins
}

function generate(root: string): void {
  for (const model of MODEL_NAMES) WRITERS[model](path.join(root, MODEL_LAYOUT[model].dir))

  const pins: ModelPins = perModel((model) => {
    const { dir, files } = MODEL_LAYOUT[model]
    const pinOf = (name: string) => {
      const content = fs.readFileSync(path.join(root, dir, name))
      return { bytes: content.length, sha256: createHash('sha256').update(content).digest('hex') }
    }
    return {
      revision: createHash('sha1').update(model).digest('hex'),
      files: Object.fromEntries(files.map((name) => [name, pinOf(name)])),
    }
  })
  fs.writeFileSync(path.join(root, PINS_FILE_NAME), JSON.stringify(pins))
  for (const { files, marker } of Object.values(buildManifests('', pins))) {
    fs.writeFileSync(path.join(root, marker), manifestFingerprint(files))
  }
}
