// How long the main process takes to answer while it stores a recording and indexes a library.

import fs from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { answerTimes, embeddedSegments, until } from './application/answers.ts'
import { untilPage, withApplication } from './application/application.ts'
import {
  recordFrom,
  startRecording,
  stopRecording,
  untilSpeakers,
  writeTrack,
} from './application/recording.ts'
import { type Benchmark, percentile } from './harness.ts'

const HOUR_SEC = 3600
const LIBRARY = { meetings: 2000, segments: 100, awaitsIndexer: true }
/** Ends well before the indexer's first tick. */
const IDLE_MS = 5000

/**
 * The first WAV in the folder marks the end of the hand-over.
 */
const isMixing = (folder: string) => fs.globSync('*.wav', { cwd: folder }).length > 0

const benchmark: Benchmark = () =>
  withApplication(LIBRARY, async ({ page, kelo }) => {
    const track = writeTrack(kelo.scratch('hour.webm'), HOUR_SEC)
    const app = await kelo.launch()
    await untilPage(page, 'has', '.meeting-card')
    await recordFrom(page, track)
    // Taken before the recording starts, as the baseline of all three rows.
    const idle = await answerTimes(app, () => sleep(IDLE_MS))

    await startRecording(page)
    // Waits until the indexer has stored something, so that it is at work when the recording
    // stops.
    await until(() => embeddedSegments(kelo.userData) > 0)
    const embeddedBefore = embeddedSegments(kelo.userData)
    // Not awaited here, because the hand-over has to be sampled while the stop is under way.
    const stored = stopRecording(page)
    const handOver = await answerTimes(app, () => until(() => isMixing(kelo.stoppedDir)))
    // Begins where the hand-over ended and lasts until the speakers are there.
    const busy = await answerTimes(app, () => stored.then(() => untilSpeakers(page)))
    // An unchanged count means that the times were taken without the indexer's load, so the run
    // fails rather than report them.
    if (embeddedSegments(kelo.userData) === embeddedBefore) throw new Error('Nothing was indexed')

    const name = `An answer while an hour is transcribed and ${LIBRARY.meetings} meetings are indexed`
    // The same fraction goes to both sides; 1 gives the slowest answer, while 0.99 leaves out the
    // slowest hundredth.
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
