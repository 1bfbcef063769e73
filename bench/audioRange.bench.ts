/*
 * Measures whether reading the last 64 KiB through the audio scheme handler costs as little for a
 * long recording as for a short one. readTheEndOf makes a file, requests its tail by range and
 * returns the median time and the peak memory. The 1-minute file is the baseline for the 2-hour
 * one.
 */
import fs from 'node:fs'
import path from 'node:path'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { createAudioSchemeHandler } from '../src/main/app/schemes/audioScheme.ts'
import { meetingAudioUrl } from '../src/shared/meetings/meetingAudioUrl.ts'
import { type Benchmark, medianMs } from './harness.ts'

const BYTES_PER_MINUTE = 60 * 16_000 * 2
const RANGE_BYTES = 64 * 1024

async function readTheEndOf(folder: string, minutes: number) {
  const file = path.join(folder, `${minutes}.wav`)
  fs.writeFileSync(file, '')
  // Extends the empty file with zeros without writing them one by one: 120 minutes make
  // 230,400,000 bytes.
  fs.truncateSync(file, minutes * BYTES_PER_MINUTE)
  const handler = createAudioSchemeHandler(() => file)
  const headers = { range: `bytes=-${RANGE_BYTES}` }

  const ms = await medianMs(async () => {
    const response = await handler(new Request(meetingAudioUrl('m1'), { headers }))
    await response.arrayBuffer()
  }, 101)
  return { ms, peakMb: process.resourceUsage().maxRSS / 1024 }
}

const benchmark: Benchmark = async () => {
  using scratch = scratchFolder('kelo-bench-')
  const folder = scratch.path
  // The short file must come first: maxRSS is the process's highest mark so far and never falls.
  const short = await readTheEndOf(folder, 1)
  const long = await readTheEndOf(folder, 120)

  const name = 'The last 64 KiB of a 2-hour recording'
  const baseline = (value: number) => ({ name: 'of a 1-minute one', value })
  return [
    { name, unit: 'ms', value: long.ms, baseline: baseline(short.ms), expectedAtMost: 1.5 },
    {
      name: `${name}, peak memory`,
      unit: 'MB',
      value: long.peakMb,
      baseline: baseline(short.peakMb),
      expectedAtMost: 1.2,
    },
  ]
}

export default benchmark
