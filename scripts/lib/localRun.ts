import { fetchModels } from '../models/fetch-models.ts'
import { MODELS_DIR } from '../models/folder.ts'
import { ensureSystemTools } from './systemTools.ts'

/** Gets FFmpeg and the real models where that is possible; Kelo opens without them too. */
export async function prepareLocalRun(): Promise<NodeJS.ProcessEnv> {
  ensureSystemTools(['ffmpeg'])
  if (process.env.KELO_MODELS_DIR) return {}
  await fetchModels()
  return { KELO_MODELS_DIR: MODELS_DIR }
}
