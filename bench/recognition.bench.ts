/*
 * Compares the peak memory of recognising 180 minutes with that of 30, using the generated speech
 * model; six times the recording is expected to take at most 1.25 times the memory.
 */
import path from 'node:path'
import { MODEL_LAYOUT } from '../src/main/models/layout.ts'
import { generatedModelsDir } from '../test/support/generatedModels/modelsFolder.ts'
import type { Benchmark } from './harness.ts'
import { peakMegabytes } from './peakMegabytes.ts'

const benchmark: Benchmark = async () => {
  const model = path.join(generatedModelsDir(), MODEL_LAYOUT.asr.dir)
  // The two runs don't overlap, as the first is awaited before the second starts.
  const peakAfter = (minutes: number) => peakMegabytes('recognizeRecording.ts', minutes, model)
  return [
    {
      name: 'Recognise three hours, peak memory of the worker',
      unit: 'MB',
      value: await peakAfter(180),
      baseline: { name: 'half an hour', value: await peakAfter(30) },
      expectedAtMost: 1.25,
    },
  ]
}

export default benchmark
