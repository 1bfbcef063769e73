import { execFile } from 'node:child_process'
import path from 'node:path'
import { promisify } from 'node:util'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { writeSampleRecording } from '../test/support/generatedModels/speechWav.ts'
import { testFfmpeg } from '../test/support/media.ts'

const run = promisify(execFile)

/**
 * What a script in `processes/` prints as its peak memory, given `folder`, or else an empty one, and a
 * recording of so many minutes. It runs in a process of its own, since a peak never comes down.
 */
export async function peakMegabytes(
  script: string,
  minutes: number,
  folder?: string,
): Promise<number> {
  using scratch = scratchFolder('kelo-bench-')
  const sample = writeSampleRecording(path.join(scratch.path, 'sample.wav'))
  const wav = path.join(scratch.path, 'recording.wav')
  await run(testFfmpeg(), ['-stream_loop', '-1', '-i', sample, '-t', `${minutes * 60}`, wav])

  const file = path.join(import.meta.dirname, 'processes', script)
  return Number((await run(process.execPath, [file, folder ?? scratch.path, wav])).stdout)
}
