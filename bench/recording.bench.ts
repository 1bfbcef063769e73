import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { SAMPLE_SCRIPT, speechWav } from '../test/support/generatedModels/speechWav.ts'
import { testFfmpeg } from '../test/support/media.ts'
import type { Benchmark } from './harness.ts'

const SAMPLE_SEC = 12
/** What Chromium's recorder writes by default. */
const OPUS = ['-ar', '48000', '-c:a', 'libopus', '-b:a', '128k', '-vbr', 'off']

const ffmpeg = (args: string[], input?: Uint8Array) =>
  execFileSync(testFfmpeg(), ['-v', 'error', ...args], { input })

/** In a process of its own, since a process's peak never comes down. FFmpeg's is not counted. */
function measureStop(folder: string, sample: string, minutes: number): { ms: number; mb: number } {
  const track = path.join(folder, `${minutes}.webm`)
  const repeats = (minutes * 60) / SAMPLE_SEC - 1
  ffmpeg(['-stream_loop', `${repeats}`, '-i', sample, '-c', 'copy', track])
  const script = path.join(import.meta.dirname, 'processes/mixTracks.ts')
  return JSON.parse(execFileSync(process.execPath, [script, folder, track], { encoding: 'utf8' }))
}

const benchmark: Benchmark = async () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-bench-'))
  try {
    const sample = path.join(folder, 'sample.webm')
    ffmpeg(['-i', 'pipe:', ...OPUS, sample], speechWav(SAMPLE_SCRIPT, { durationSec: SAMPLE_SEC }))
    const short = measureStop(folder, sample, 6)
    const long = measureStop(folder, sample, 60)

    const name = 'Stop an hour of two tracks, up to the WAV'
    const linear = (value: number) => ({
      baseline: { name: 'ten times 6 minutes', value: 10 * value },
      expectedAtMost: 1.2,
    })
    return [
      { name, unit: 'ms', value: long.ms, ...linear(short.ms) },
      { name: `${name}, added memory`, unit: 'MB', value: long.mb, ...linear(short.mb) },
    ]
  } finally {
    fs.rmSync(folder, { recursive: true, force: true })
  }
}

export default benchmark
