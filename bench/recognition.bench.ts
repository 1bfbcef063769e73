import { execFile } from 'node:child_process'
import path from 'node:path'
import { promisify } from 'node:util'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { MODEL_LAYOUT } from '../src/main/models/layout.ts'
import { generatedModelsDir } from '../test/support/generatedModels/modelsFolder.ts'
import { writeSampleRecording } from '../test/support/generatedModels/speechWav.ts'
import { testFfmpeg } from '../test/support/media.ts'
import type { Benchmark } from './harness.ts'

const run = promisify(execFile)
const SCRIPT = path.join(import.meta.dirname, 'processes/recognizeRecording.ts')

/** A process of its own for each recording, since a process's peak never comes down. */
async function peakMegabytes(minutes: number): Promise<number> {
  using scratch = scratchFolder('kelo-bench-')
  const sample = writeSampleRecording(path.join(scratch.path, 'sample.wav'))
  const wav = path.join(scratch.path, 'recording.wav')
  await run(testFfmpeg(), ['-stream_loop', '-1', '-i', sample, '-t', `${minutes * 60}`, wav])

  const model = path.join(generatedModelsDir(), MODEL_LAYOUT.asr.dir)
  return Number((await run(process.execPath, [SCRIPT, model, wav])).stdout)
}

const benchmark: Benchmark = async () => [
  {
    name: 'Recognise three hours, peak memory of the worker',
    unit: 'MB',
    value: await peakMegabytes(180),
    baseline: { name: 'half an hour', value: await peakMegabytes(30) },
    expectedAtMost: 1.25,
  },
]

export default benchmark
