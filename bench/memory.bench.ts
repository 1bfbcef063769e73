// Whether a long day leaves anything behind: its second half should add next to nothing.

import type { Page } from '@playwright/test'
import type { RunningKelo } from '../test/e2e/support/kelo.ts'
import { CONTROLS, pageHeapMegabytes, press, withApplication } from './application/application.ts'
import {
  recordFrom,
  SAMPLE_SEC,
  startRecording,
  stopRecording,
  untilSpeakers,
  writeTrack,
} from './application/recording.ts'
import type { Benchmark, Measurement } from './harness.ts'

/** Resident memory takes one step of some 20 MB within the first 50, and the heap does not. */
const RECORDINGS = 100
const { library, card, transcriptTab, search, calendar } = CONTROLS
/** Five changes of screen, walked twice after each recording. */
const TOUR = [library, card, transcriptTab, search, library, calendar]

async function recordAndBrowse(page: Page, recordings: number): Promise<void> {
  for (let done = 0; done < recordings; done += 1) {
    await startRecording(page)
    await stopRecording(page)
    // Lets each recording be processed to its end, so that no unfinished work is still held when
    // memory is read.
    await untilSpeakers(page)
    for (const control of [...TOUR, ...TOUR]) await press(page, control)
  }
  // Both halves end on the same screen, so the two readings differ by what was left behind and not
  // by what is on display.
  await press(page, search)
}

/** What is still held after a garbage collection. */
async function held(page: Page, { host }: RunningKelo) {
  // Drops what the page has gathered in this array, which would otherwise count as held, so it has
  // to precede the heap reading. Ending in `length` sends back a number instead of the removed
  // items.
  await page.evaluate(() => window.openedTracks?.splice(0).length)
  const pageHeap = await pageHeapMegabytes(page)
  const devTools = await page.context().newCDPSession(page)
  const { nodes, jsEventListeners } = await devTools.send('Memory.getDOMCounters')
  // Detached so that the first reading's session does not linger into the second.
  await devTools.detach()
  const { heapUsed, external, rss } = await host.memoryAfterCollection()

  // The order is fixed, because the two readings are paired by index.
  return [
    { name: "The main process's heap and buffers", unit: 'MB', value: (heapUsed + external) / 1e6 },
    { name: "The main process's resident memory", unit: 'MB', value: rss / 1e6 },
    { name: "The page's heap", unit: 'MB', value: pageHeap },
    { name: "The page's nodes and listeners", unit: 'objects', value: nodes + jsEventListeners },
  ] satisfies Partial<Measurement>[]
}

const benchmark: Benchmark = () =>
  withApplication({ meetings: 0 }, async ({ page, kelo }) => {
    const app = await kelo.launch()
    await recordFrom(page, writeTrack(kelo.scratch('sample.webm'), SAMPLE_SEC))
    // The first half absorbs whatever is allocated once and kept. With 100 MB halfway, the end may
    // reach 110 MB before it passes the expected ratio.
    await recordAndBrowse(page, RECORDINGS / 2)
    const halfway = await held(page, app)
    await recordAndBrowse(page, RECORDINGS / 2)

    return (await held(page, app)).map(({ name, ...figure }, index) => ({
      ...figure,
      name: `${name} after ${RECORDINGS} recordings and ${10 * RECORDINGS} changes of screen`,
      baseline: { name: 'halfway', value: halfway[index]?.value ?? Number.NaN },
      expectedAtMost: 1.1,
    }))
  })

export default benchmark
