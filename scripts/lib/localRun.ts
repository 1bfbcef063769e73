import path from 'node:path'
import { errorMessage } from '../../src/shared/errors.ts'
import { fetchModels } from '../models/fetch-models.ts'
import { holdsAllModels, MODELS_DIR, pinsInForce } from '../models/folder.ts'
import { ensureFfmpegForRun } from './localFfmpeg.ts'
import { connectThroughProxy } from './proxy.ts'

const withoutModels = (
  fetchCommand: string,
) => `Kelo: it opens all the same; what needs them will not work. From here you can
  fetch the models:                            ${fetchCommand}
  use models from a folder of your own:        set KELO_MODELS_DIR, then npm start
  try everything with small generated models:  npm run sandbox`

/** What a checkout hands to Kelo, so that it finds the real models. */
export const localRunEnv = () => ({
  // In full: an application that macOS opens does not start in this folder.
  KELO_MODELS_DIR: path.resolve(process.env.KELO_MODELS_DIR || MODELS_DIR),
})

/** Gets FFmpeg and the real models where that is possible; Kelo opens without them too. */
export async function prepareLocalRun(): Promise<NodeJS.ProcessEnv> {
  connectThroughProxy()
  ensureFfmpegForRun()
  const env = localRunEnv()
  try {
    pinsInForce(env.KELO_MODELS_DIR)
  } catch (error) {
    // By damaged pins Kelo would not start.
    console.warn(`Kelo: it opens without models. ${errorMessage(error)}`)
    return { KELO_MODELS_DIR: '' }
  }

  if (!process.env.KELO_MODELS_DIR) {
    if (!(await fetchModels())) console.warn(withoutModels('npm run models'))
  } else if (!holdsAllModels(env.KELO_MODELS_DIR)) {
    console.warn(`Kelo: models are missing from ${env.KELO_MODELS_DIR}`)
    console.warn(withoutModels(`npm run models -- --into "${env.KELO_MODELS_DIR}"`))
  }
  return env
}
