import { buildFromSearchFragments } from '../src/renderer/src/agent/context/fragments.ts'
import {
  buildAttachedFilesContext,
  toAttachment,
} from '../src/renderer/src/agent/context/transcript.ts'
import { aHit } from '../test/support/builders.ts'
import { type Benchmark, type Measurement, medianMs } from './harness.ts'
import { libraryMeeting } from './library.ts'

const GROWTH = 10
const ROUNDS = 41

/** Linear work gives a ratio near the growth in size; the rest is room for a noisy machine. */
async function growthOf(
  describe: (size: number) => string,
  size: number,
  prepare: (size: number) => () => unknown,
): Promise<Measurement> {
  const value = await medianMs(prepare(size * GROWTH), ROUNDS)
  const baseline = { name: describe(size), value: await medianMs(prepare(size), ROUNDS) }
  return {
    name: describe(size * GROWTH),
    unit: 'ms',
    value,
    baseline,
    expectedAtMost: GROWTH * 1.2,
  }
}

const benchmark: Benchmark = async () => [
  // An attachment is the worst case: it is built without a budget, so every turn is formatted.
  await growthOf(
    (turns) => `Agent context from a transcript of ${turns} turns`,
    300,
    (turns) => {
      const meeting = libraryMeeting(0, turns)
      return () => buildAttachedFilesContext([toAttachment(meeting)])
    },
  ),
  await growthOf(
    (count) => `Agent context from ${count} search hits`,
    100,
    (count) => {
      const texts = ['раз ', 'два ', 'три '].map((word) => word.repeat(60))
      const hits = Array.from({ length: count }, (_, at) => aHit(`m${at}`, texts))
      return () => buildFromSearchFragments(hits, 50_000)
    },
  ),
]

export default benchmark
