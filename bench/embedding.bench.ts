// How long the main process takes to answer while an embedding model of the real size is at work.

import { setTimeout as sleep } from 'node:timers/promises'
import { answerTimes, embeddedSegments, until } from './application/answers.ts'
import { untilPage, withApplication } from './application/application.ts'
import { writeFullSizeModels } from './application/embeddingModel.ts'
import { type Benchmark, percentile } from './harness.ts'

const LIBRARY = { meetings: 20, segments: 300, awaitsIndexer: true }
const SEGMENTS = 500
/** Ends well before the indexer's first tick, with which the model loads. */
const IDLE_MS = 5000

const benchmark: Benchmark = () =>
  withApplication(LIBRARY, async ({ page, kelo }) => {
    const models = writeFullSizeModels(kelo.scratch('models'))
    const app = await kelo.launch({ env: { KELO_MODELS_DIR: models } })
    await untilPage(page, 'has', '.meeting-card')
    const idle = await answerTimes(app, () => sleep(IDLE_MS))
    const busy = await answerTimes(app, () =>
      until(() => embeddedSegments(kelo.userData) >= SEGMENTS),
    )

    const name = 'An answer while a full-size embedding model loads and indexes'
    const at = (fraction: number, expectedValueAtMost: number) => ({
      unit: 'ms' as const,
      value: percentile(busy, fraction),
      baseline: { name: 'at rest', value: percentile(idle, fraction) },
      expectedValueAtMost,
    })
    return [
      { name: `${name}, 99th percentile`, ...at(0.99, 50) },
      { name: `${name}, the slowest`, ...at(1, 250) },
    ]
  })

export default benchmark
