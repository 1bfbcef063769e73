/*
 * Compares the main process's peak memory for stopping 60 minutes with that for 5; at most a
 * quarter more is expected.
 */
import type { Benchmark } from './harness.ts'
import { peakMegabytes } from './peakMegabytes.ts'

const benchmark: Benchmark = async () => [
  {
    name: 'Stop a recording of 60 minutes, peak memory of the main process',
    unit: 'MB',
    value: await peakMegabytes('transcribeRecording.ts', 60),
    baseline: { name: '5 minutes', value: await peakMegabytes('transcribeRecording.ts', 5) },
    expectedAtMost: 1.25,
  },
]

export default benchmark
