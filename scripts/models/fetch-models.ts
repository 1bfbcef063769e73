// Copies the real models from their publishers: npm run models [-- --from URL --into FOLDER]

import path from 'node:path'
import { parseArgs } from 'node:util'
import { errorMessage } from '../../src/shared/errors.ts'
import { copyModels } from './copyModels.ts'
import { MODELS_DIR } from './folder.ts'
import { startProgressBar } from './progressBar.ts'

const PUBLISHERS_BASE = 'https://huggingface.co'
const PUBLISHERS = { asr: 'csukuangfj', diar: 'NealCaren', embedding: 'Xenova' }

interface FetchOptions {
  from?: string
  into?: string
}

/** Tells whether the folder now holds all models. If not, it has said why. */
export async function fetchModels({
  from = PUBLISHERS_BASE,
  into = MODELS_DIR,
}: FetchOptions = {}): Promise<boolean> {
  const bar = startProgressBar('Kelo: fetching the models')
  const publishers = { base: from.replace(/\/+$/, ''), owners: PUBLISHERS }
  const failures = await copyModels({ publishers, root: into, onProgress: bar.update })
    .catch((error) => [error])
    .finally(bar.stop)
  for (const reason of new Set(failures.map(errorMessage))) {
    console.warn(`Kelo: not all models were fetched: ${reason}`)
  }
  return failures.length === 0
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { from: { type: 'string' }, into: { type: 'string' } } })
  const into = path.resolve(values.into ?? MODELS_DIR)
  if (await fetchModels({ from: values.from, into })) {
    console.log(`Kelo: the models are in ${into}`)
  } else {
    process.exitCode = 1
  }
}
