// Kelo in the browser host, with the stand-in backend and the generated models.

import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { startPrintingBackend } from '../test/support/backend/backend.ts'
import { writeGeneratedModels } from '../test/support/generatedModels/modelsFolder.ts'
import { writeSampleRecording } from '../test/support/generatedModels/speechWav.ts'
import { buildIfStale } from './lib/build.ts'
import { runInBrowserHost } from './lib/launch.ts'
import { ensureFfmpegForRun } from './lib/localFfmpeg.ts'

ensureFfmpegForRun()
buildIfStale()

/**
 * Holds the sample, the models and, by default, the profile, so one removal at the end clears
 * them.
 */
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-sandbox-'))
const backend = await startPrintingBackend()
console.log(`Kelo: sample recording ${writeSampleRecording(path.join(folder, 'sample.wav'))}`)

// Waits until the host ends. Setting `exitCode` instead of calling `process.exit` lets the cleanup
// below run. A profile folder given through KELO_USER_DATA_DIR is used as it is and survives the
// run, unlike the temporary one.
process.exitCode = await runInBrowserHost({
  KELO_USER_DATA_DIR: process.env.KELO_USER_DATA_DIR || path.join(folder, 'profile'),
  KELO_MODELS_DIR: writeGeneratedModels(path.join(folder, 'models')),
  KELO_API_BASE_URL: backend.url,
})

await backend.close()
fs.rmSync(folder, { recursive: true, force: true })
