import fs from 'node:fs'
import path from 'node:path'
import type { ModelDownloadFailureReason, ModelStatus } from '@kelo/shared-types'
import { onTestFinished } from 'vitest'
import { MODEL_LAYOUT, type ModelName } from '../../../src/main/models/layout.ts'
import { createLocalModels } from '../../../src/main/models/localModels.ts'
import type { ModelPins } from '../../../src/main/models/pins.ts'
import { generatedPins } from '../generatedModels/modelsFolder.ts'
import { createSourceWorkers } from '../shell/sourceWorkers.ts'
import { tempDir } from '../tempDir.ts'
import { trustTestCa } from '../tls.ts'
import { type ModelHost, startModelHost } from './modelHost.ts'

/** A model host that this process trusts and that closes when the running unit test ends. */
export async function trustedModelHost(): Promise<ModelHost> {
  trustTestCa()
  const host = await startModelHost()
  onTestFinished(host.close)
  return host
}

interface Launch {
  modelsDir?: string
  overrideDir?: string
  modelsBase?: string
  pins?: ModelPins
}

/** The real models module as one start of the application has it, with what it reports. */
export function launchModels(launch: Launch = {}) {
  const { modelsDir = tempDir(), overrideDir, modelsBase = '', pins = generatedPins() } = launch
  const pinsFile = path.join(tempDir(), 'pins.json')
  fs.writeFileSync(pinsFile, JSON.stringify(pins))

  const pushes: ModelStatus[] = []
  const failures: ModelDownloadFailureReason[] = []
  const sink = (status: ModelStatus) => void pushes.push(status)
  const models = createLocalModels({
    modelsDir,
    settings: { modelsBase, overrideDir, pinsFile },
    workers: createSourceWorkers(),
    onFailure: (reason) => failures.push(reason),
    onBackgroundStatus: sink,
  })
  return { ...models, modelsDir, pushes, failures, sink }
}

export function modelFile(root: string, model: ModelName, name: string): string {
  return path.join(root, MODEL_LAYOUT[model].dir, name)
}

/** Gives a file other content of the same size. */
export function forge(file: string): void {
  fs.writeFileSync(file, Buffer.alloc(fs.statSync(file).size))
}

export function partFiles(root: string): string[] {
  return fs.globSync('**/*.part', { cwd: root })
}

/** Takes the digests out of some models' pins, as if nobody had seen their files yet. */
export function withoutDigests(...models: ModelName[]): ModelPins {
  const pins = generatedPins()
  for (const model of models) {
    pins[model].revision = null
    for (const file of Object.values(pins[model].files)) file.sha256 = null
  }
  return pins
}
