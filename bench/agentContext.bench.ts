import { buildFromSearchFragments } from '../src/renderer/src/agent/context/fragments.ts'
import {
  buildAttachedFilesContext,
  toAttachment,
} from '../src/renderer/src/agent/context/transcript.ts'
import { aHit } from '../test/support/builders.ts'
import { type Benchmark, type Measurement, medianMs } from './harness.ts'
import { libraryMeeting } from './library.ts'

const GROWTH = 10
const ROUNDS = 15

/** One large input against ten that are a tenth of its size: linear work gives a ratio near 1. */
async function growthOf(
  describe: (size: number) => string,
  size: number,
  prepare: (size: number) => () => unknown,
): Promise<Measurement> {
  const smallRuns = Array.from({ length: GROWTH }, () => prepare(size))
  const small = await medianMs(() => smallRuns.map((run) => run()), ROUNDS)
  return {
    name: `Agent context from ${describe(size * GROWTH)}`,
    unit: 'ms',
    value: await medianMs(prepare(size * GROWTH), ROUNDS),
    baseline: { name: `${GROWTH} times from ${describe(size)}`, value: small },
    expectedAtMost: 1.5,
  }
}

const benchmark: Benchmark = async () => [
  // An attachment is the worst case: it is built without a budget, so every turn is formatted.
  // Both sizes are past the length at which V8 gives each string pages of its own, a one-off step.
  await growthOf(
    (turns) => `a transcript of ${turns} turns`,
    2000,
    (turns) => {
      const meeting = libraryMeeting(0, turns)
      return () => buildAttachedFilesContext([toAttachment(meeting)])
    },
  ),
  await growthOf(
    (count) => `${count} search hits`,
    100,
    (count) => {
      const texts = ['раз ', 'два ', 'три '].map((word) => word.repeat(60))
      const hits = Array.from({ length: count }, (_, at) => aHit(`m${at}`, texts))
      return () => buildFromSearchFragments(hits, 50_000)
    },
  ),
]

export default benchmark
