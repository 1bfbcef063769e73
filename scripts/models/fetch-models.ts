// Copies the real models from their publishers: npm run models [-- --from URL --into FOLDER]

import fs from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { claimFolder } from '../../src/main/shell/browser/singleInstance.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { connectThroughProxy } from '../lib/proxy.ts'
import { copyModels } from './copyModels.ts'
import { MODELS_DIR } from './folder.ts'
import { startProgressBar } from './progressBar.ts'

const PUBLISHERS_BASE = 'https://huggingface.co'
const PUBLISHERS = { asr: 'csukuangfj', diar: 'NealCaren', embedding: 'Xenova' }

interface FetchOptions {
  from?: string
  into?: string
  recheck?: boolean
}

/** Waits for another run that fills the folder: the two would write the same files. */
async function claimModels(folder: string): Promise<() => void> {
  const launch = { argv: [], workingDirectory: '' }
  for (let waiting = false; ; waiting = true) {
    const release = await fs
      .mkdir(folder, { recursive: true })
      .then(() => claimFolder(folder, launch, () => {}))
      // A read-only or a remote folder may take no lock, and does without.
      .catch(() => () => {})
    if (release) return release
    if (!waiting) console.log('Kelo: another run is fetching the models; waiting for it')
    await delay(1000)
  }
}

/** Tells whether the folder now holds all models. If not, it has said why. */
export async function fetchModels({
  from = PUBLISHERS_BASE,
  into = MODELS_DIR,
  recheck = false,
}: FetchOptions = {}): Promise<boolean> {
  const release = await claimModels(into)
  const bar = startProgressBar('Kelo: fetching the models')
  const publishers = { base: from.replace(/\/+$/, ''), owners: PUBLISHERS }
  const failures = await copyModels({ publishers, root: into, recheck, onProgress: bar.update })
    .catch((error) => [error])
    .finally(bar.stop)
    .finally(release)
  for (const reason of new Set(failures.map(errorMessage))) {
    console.warn(`Kelo: not all models were fetched: ${reason}`)
  }
  return failures.length === 0
}

if (import.meta.main) {
  const { values } = parseArgs({ options: { from: { type: 'string' }, into: { type: 'string' } } })
  const into = path.resolve(values.into || process.env.KELO_MODELS_DIR || MODELS_DIR)
  connectThroughProxy()
  if (await fetchModels({ from: values.from, into, recheck: true })) {
    console.log(`Kelo: the models are in ${into}`)
  } else {
    console.warn('Kelo: what has been fetched stays; run the command again for the rest')
    process.exitCode = 1
  }
}
