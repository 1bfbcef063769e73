/*
 * Measures the peak memory of downloading and hashing a 650 MB file beside that of a 10 MB one, so
 * that holding the whole file in memory would show in the ratio. A local host serves a single
 * file, which is resized before each run. A child process downloads it and prints its own peak.
 */
import { execFile } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { promisify } from 'node:util'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { MODEL_LAYOUT } from '../src/main/models/layout.ts'
import { modelUrl } from '../src/main/models/manifest.ts'
import { startModelHost } from '../test/support/modelHost/modelHost.ts'
import type { Benchmark, Measurement } from './harness.ts'

const FILE = 'encoder.int8.onnx'
/**
 * Infinity survives the trip through the arguments as text and makes every delay zero. At 50 MB/s
 * the large file takes at least 13 seconds.
 */
const DISKS = [
  { name: 'Download and hash 650 MB, peak memory', megabytesPerSecond: Infinity },
  { name: 'The same onto a disk of 50 MB/s', megabytesPerSecond: 50 },
]

const benchmark: Benchmark = async () => {
  using scratch = scratchFolder('kelo-bench-')
  const root = scratch.path
  const served = path.join(root, MODEL_LAYOUT.asr.dir, FILE)
  fs.mkdirSync(path.dirname(served))
  // The file has to exist already, since `truncateSync` does not create one.
  fs.writeFileSync(served, '')
  const host = await startModelHost(root)

  // A process of its own for each download, since a process's peak never comes down.
  async function peakMegabytes(megabytes: number, diskSpeed: number): Promise<number> {
    // Growing a file this way fills it with zeros, so no 650 MB have to be built in memory here.
    fs.truncateSync(served, megabytes * 1e6)
    const script = path.join(import.meta.dirname, 'processes/downloadModel.ts')
    const url = modelUrl(host.url, MODEL_LAYOUT.asr.repo, FILE, 'main')
    const args = [script, url, path.join(root, FILE), `${diskSpeed}`]
    const env = { ...process.env, ...host.env }
    // The script must print nothing but its figure, or this becomes NaN.
    return Number((await promisify(execFile)(process.execPath, args, { env })).stdout)
  }

  try {
    const measurements: Measurement[] = []
    // One run at a time, as they all share the served file and the destination.
    for (const { name, megabytesPerSecond } of DISKS) {
      measurements.push({
        name,
        unit: 'MB',
        value: await peakMegabytes(650, megabytesPerSecond),
        baseline: { name: '10 MB', value: await peakMegabytes(10, megabytesPerSecond) },
        expectedAtMost: 1.5,
      })
    }
    return measurements
  } finally {
    await host.close()
  }
}

export default benchmark
