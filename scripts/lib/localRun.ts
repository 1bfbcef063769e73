import { fetchModels } from '../models/fetch-models.ts'
import { MODELS_DIR } from '../models/folder.ts'
import { ensureFfmpegForRun } from './localFfmpeg.ts'

const WITHOUT_MODELS = `Kelo: it opens without them, but cannot transcribe. From here you can
  try the download again:                      npm run models
  use models from a folder of your own:        KELO_MODELS_DIR=<folder> npm start
  try everything with small generated models:  npm run sandbox`

/** What a checkout hands to Kelo, so that it finds the real models. */
export const localRunEnv = (): NodeJS.ProcessEnv => ({
  KELO_MODELS_DIR: process.env.KELO_MODELS_DIR || MODELS_DIR,
})

/** Gets FFmpeg and the real models where that is possible; Kelo opens without them too. */
export async function prepareLocalRun(): Promise<NodeJS.ProcessEnv> {
  ensureFfmpegForRun()
  if (!process.env.KELO_MODELS_DIR && !(await fetchModels())) console.warn(WITHOUT_MODELS)
  return localRunEnv()
}
