import { execFile } from 'node:child_process'
import path from 'node:path'
import { promisify } from 'node:util'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { writeSampleRecording } from '../test/support/generatedModels/speechWav.ts'
import { testFfmpeg } from '../test/support/media.ts'
import type { Benchmark } from './harness.ts'

const run = promisify(execFile)

/** A process of its own for each stop, since a process's peak never comes down. */
async function peakMegabytes(minutes: number): Promise<number> {
  using scratch = scratchFolder('kelo-bench-')
  const home = scratch.path
  const sample = writeSampleRecording(path.join(home, 'sample.wav'))
  const wav = path.join(home, 'recording.wav')
  await run(testFfmpeg(), ['-stream_loop', '-1', '-i', sample, '-t', `${minutes * 60}`, wav])

  const script = path.join(import.meta.dirname, 'processes/transcribeRecording.ts')
  return Number((await run(process.execPath, [script, home, wav])).stdout)
}

const benchmark: Benchmark = async () => [
  {
    name: 'Stop a recording of 60 minutes, peak memory of the main process',
    unit: 'MB',
    value: await peakMegabytes(60),
    baseline: { name: '5 minutes', value: await peakMegabytes(5) },
    expectedAtMost: 1.25,
  },
]

export default benchmark
