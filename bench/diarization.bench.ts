/*
 * Compares diarizing an hour of generated speech with diarizing its first ten minutes, in time and
 * in memory. Both inputs come from one WAV, the short one being the same object with a smaller
 * length. An untimed pass warms the model up, two passes are timed, and two more measure memory.
 * Those are kept apart because they force garbage collections after each chunk, which would swamp
 * the times.
 */
import path from 'node:path'
import v8 from 'node:v8'
import vm from 'node:vm'
import { scratchFolder } from '../scripts/lib/commands.ts'
import {
  createSortformerDiarizer,
  type SortformerDiarizer,
} from '../src/main/asr/sortformer/diarizer.ts'
import { openWav, type Wav } from '../src/main/asr/wav.ts'
import { writeDiarModel } from '../test/support/generatedModels/diarModel.ts'
import { writeSpeechWav } from '../test/support/generatedModels/speechWav.ts'
import type { Benchmark } from './harness.ts'
import { elapsedMs } from './harness.ts'

const SAMPLE_RATE = 16_000
const HOUR_SEC = 3600
const SHORT_SEC = 600
/** Eight single-precision probabilities for every 10 ms. */
const PROBABILITY_BYTES_PER_SEC = 3200

// Set before the next line creates a context, since only contexts made after the flag get a global
// `gc`.
v8.setFlagsFromString('--expose-gc')
const collectGarbage: () => void = vm.runInNewContext('gc')

function liveBytes(): number {
  // The second collection waits until the first has freed its array buffers.
  collectGarbage()
  collectGarbage()
  // The contents of typed arrays lie outside V8's heap, so `heapUsed` alone would miss them.
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return heapUsed + arrayBuffers
}

/** The most memory held after any chunk, beyond what was held before the run. */
async function peakBytes(diarizer: SortformerDiarizer, wav: Wav): Promise<number> {
  const before = liveBytes()
  // Starting from `before` keeps the result from falling below zero.
  let peak = before
  await diarizer.process(wav, () => {
    peak = Math.max(peak, liveBytes())
  })
  return peak - before
}

function hourOfTalk(dir: string): Wav {
  // 1,200 lines, one every 3 seconds with the last at 3,597, spoken by voices 0, 1 and 2 in turn.
  const script = Array.from({ length: HOUR_SEC / 3 }, (_, line) => ({
    at: line * 3,
    voice: line % 3,
    text: 'нужно проверить сроки в пятницу',
  }))
  const file = writeSpeechWav(path.join(dir, 'hour.wav'), script, { durationSec: HOUR_SEC })
  return openWav(file)
}

const benchmark: Benchmark = async () => {
  using scratch = scratchFolder('kelo-bench-')
  const dir = scratch.path
  writeDiarModel(dir)
  const diarizer = await createSortformerDiarizer(dir)
  const hour = hourOfTalk(dir)
  // The length counts samples: 600 × 16,000 = 9,600,000.
  const short = { ...hour, length: SHORT_SEC * SAMPLE_RATE }
  await diarizer.process(short)

  const shortMs = await elapsedMs(() => diarizer.process(short))
  const hourMs = await elapsedMs(() => diarizer.process(hour))
  // Subtracting the peaks cancels what both runs hold alike and leaves what the extra 3,000
  // seconds cost, against a baseline of 9.6 MB.
  const growth = (await peakBytes(diarizer, hour)) - (await peakBytes(diarizer, short))
  await diarizer.release()

  return [
    {
      name: 'Diarizing an hour',
      unit: 'ms',
      value: hourMs,
      baseline: { name: 'six times ten minutes', value: (shortMs * HOUR_SEC) / SHORT_SEC },
      expectedAtMost: 1.2,
    },
    {
      name: 'Memory for diarizing an hour, over that for ten minutes',
      unit: 'MB',
      value: growth / 1e6,
      baseline: {
        name: '3,200 bytes a second',
        value: ((HOUR_SEC - SHORT_SEC) * PROBABILITY_BYTES_PER_SEC) / 1e6,
      },
      expectedAtMost: 1.1,
    },
  ]
}

export default benchmark
