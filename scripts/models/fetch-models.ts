// Copies the real models from their publishers: npm run models [-- --from URL --into FOLDER]

import path from 'node:path'
import { parseArgs } from 'node:util'
import { errorMessage } from '../../src/shared/errors.ts'
import { copyModels } from './copyModels.ts'
import { MODELS_DIR } from './folder.ts'
import { startProgressBar } from './progressBar.ts'

const PUBLISHERS_BASE = 'https://huggingface.co'
const PUBLISHERS = { asr: 'csukuangfj', diar: 'NealCaren', embedding: 'Xenova' }

/** A start must not hang on a network that swallows packets; the command itself can wait. */
const PATIENCE_AT_START_MS = 2500
const PATIENCE_OF_COMMAND_MS = 30_000

interface FetchOptions {
  from?: string
  into?: string
  /** How long the publishers may take to give a first answer. */
  patienceMs?: number
}

/** Tells whether the folder now holds all models. If not, one line has said why. */
export async function fetchModels({
  from = PUBLISHERS_BASE,
  into = MODELS_DIR,
  patienceMs = PATIENCE_AT_START_MS,
}: FetchOptions = {}): Promise<boolean> {
  const bar = startProgressBar('Kelo: fetching the models')
  try {
    const publishers = { base: from.replace(/\/+$/, ''), owners: PUBLISHERS, patienceMs }
    await copyModels({ publishers, root: into, onProgress: bar.update }).finally(bar.stop)
    return true
  } catch (error) {
    console.warn(`Kelo: the models were not fetched: ${errorMessage(error)}`)
    return false
  }
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { from: { type: 'string' }, into: { type: 'string' } } })
  const into = path.resolve(values.into ?? MODELS_DIR)
  if (await fetchModels({ from: values.from, into, patienceMs: PATIENCE_OF_COMMAND_MS })) {
    console.log(`Kelo: the models are in ${into}`)
  } else {
    process.exitCode = 1
  }
}
