/*
 * Measures the stop of a 6-minute and of a 60-minute recording in child processes, to see whether
 * the cost grows faster than the length. Each child gets the folder and a generated track, and
 * prints one JSON object with its milliseconds and megabytes.
 */
import { execFileSync } from 'node:child_process'
import path from 'node:path'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { writeTrack } from './application/recording.ts'
import type { Benchmark } from './harness.ts'

/** In a process of its own, since a process's peak never comes down. FFmpeg's is not counted. */
function measureStop(folder: string, minutes: number): { ms: number; mb: number } {
  const track = writeTrack(path.join(folder, `${minutes}.webm`), minutes * 60)
  const script = path.join(import.meta.dirname, 'processes/mixTracks.ts')
  return JSON.parse(execFileSync(process.execPath, [script, folder, track], { encoding: 'utf8' }))
}

const benchmark: Benchmark = async () => {
  using scratch = scratchFolder('kelo-bench-')
  const folder = scratch.path
  const short = measureStop(folder, 6)
  const long = measureStop(folder, 60)

  const name = 'Stop an hour of two tracks, up to the WAV'
  // 900 ms for 6 minutes makes a baseline of 9000; 9900 ms for the hour is then a ratio of 1.1,
  // within 1.2.
  const linear = (value: number) => ({
    baseline: { name: 'ten times 6 minutes', value: 10 * value },
    expectedAtMost: 1.2,
  })
  return [
    { name, unit: 'ms', value: long.ms, ...linear(short.ms) },
    { name: `${name}, added memory`, unit: 'MB', value: long.mb, ...linear(short.mb) },
  ]
}

export default benchmark
