// How long the main process takes to answer while it stores a recording and indexes a library.

import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import Database from 'better-sqlite3'
import type { RunningKelo } from '../test/e2e/support/kelo.ts'
import { PATIENCE_MS, untilPage, withApplication } from './application/application.ts'
import {
  recordFrom,
  startRecording,
  stopRecording,
  untilSpeakers,
  writeTrack,
} from './application/recording.ts'
import { type Benchmark, elapsedMs, percentile } from './harness.ts'

const HOUR_SEC = 3600
const LIBRARY = { meetings: 2000, segments: 100, awaitsIndexer: true }
const ASK_EVERY_MS = 10
/** Ends well before the indexer's first tick. */
const IDLE_MS = 5000

/**
 * Asks at a steady rate without waiting for answers, so that a long stall counts as many slow
 * ones. The questions go past the page, whose own stalls are not the main process's.
 */
async function answerTimes({ host }: RunningKelo, during: () => Promise<unknown>) {
  const times: Promise<number>[] = []
  const timer = setInterval(() => times.push(elapsedMs(host.program)), ASK_EVERY_MS)
  await during().finally(() => clearInterval(timer))
  return Promise.all(times)
}

function embeddedSegments(userData: string): number {
  const db = new Database(path.join(userData, 'index.db'), { readonly: true })
  const count = db.prepare<[], number>('SELECT count(*) FROM search_rows WHERE has_vector').pluck()
  try {
    return count.get() ?? 0
  } finally {
    db.close()
  }
}

const isMixing = (tempDir: string) => fs.globSync('**/*.wav', { cwd: tempDir }).length > 0

async function until(condition: () => boolean): Promise<void> {
  const deadline = Date.now() + PATIENCE_MS
  while (!condition()) {
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${condition}`)
    await sleep(100)
  }
}

const benchmark: Benchmark = () =>
  withApplication(LIBRARY, async ({ page, kelo }) => {
    const track = writeTrack(kelo.scratch('hour.webm'), HOUR_SEC)
    const app = await kelo.launch()
    await untilPage(page, 'has', '.meeting-card')
    await recordFrom(page, track)
    const idle = await answerTimes(app, () => sleep(IDLE_MS))

    await startRecording(page)
    await until(() => embeddedSegments(kelo.userData) > 0)
    const embeddedBefore = embeddedSegments(kelo.userData)
    const stored = stopRecording(page)
    const handOver = await answerTimes(app, () => until(() => isMixing(kelo.tempDir())))
    const busy = await answerTimes(app, () => stored.then(() => untilSpeakers(page)))
    if (embeddedSegments(kelo.userData) === embeddedBefore) throw new Error('Nothing was indexed')

    const name = `An answer while an hour is transcribed and ${LIBRARY.meetings} meetings are indexed`
    const at = (fraction: number, times: number[]) => ({
      unit: 'ms' as const,
      value: percentile(times, fraction),
      baseline: { name: 'at rest', value: percentile(idle, fraction) },
    })
    return [
      { name: `${name}, 99th percentile`, ...at(0.99, busy), expectedValueAtMost: 50 },
      { name: `${name}, the slowest`, ...at(1, busy) },
      { name: "The slowest answer while the hour's tracks arrive", ...at(1, handOver) },
    ]
  })

export default benchmark
