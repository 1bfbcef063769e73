// The library in Chromium against the real main process, with 2,000 meetings beside 200.

import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { type Browser, chromium } from '@playwright/test'
import { buildIfStale } from '../scripts/lib/build.ts'
import { findChromium } from '../scripts/lib/systemTools.ts'
import { openMeetingStoreDb } from '../src/main/store/meetingStoreDb.ts'
import { createInstallation } from '../test/e2e/support/kelo.ts'
import { startBackend } from '../test/support/backend/backend.ts'
import { type Benchmark, medianMs } from './harness.ts'
import { fillLibrary } from './library.ts'

const SMALL = 200
const LARGE = 2000
/** Short meetings: the time that long transcripts take to read is in the archive's benchmark. */
const SEGMENTS = 30

/** Runs in the page: the median times from a press in the sidebar to the painted cards. */
async function timeOpening(meetingCount: number) {
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  const median = (times: number[]) => times.sort((a, b) => a - b)[3] ?? Number.NaN
  async function press(label: string) {
    const items = [...document.querySelectorAll<HTMLElement>('.sidebar-item')]
    items.find((item) => item.textContent.startsWith(label))?.click()
    await painted()
  }

  const first: number[] = []
  const all: number[] = []
  for (let round = 0; round < 7; round += 1) {
    await press('Поиск')
    const start = performance.now()
    await press('Все записи')
    first.push(performance.now() - start)
    while (document.querySelectorAll('.meeting-card').length < meetingCount) await painted()
    await painted()
    all.push(performance.now() - start)
  }
  return { first: median(first), all: median(all) }
}

async function measure(browser: Browser, backendUrl: string, meetingCount: number) {
  const home = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-bench-'))
  const page = await browser.newPage()
  const kelo = createInstallation(home, page, backendUrl)
  try {
    const store = openMeetingStoreDb({ dbDir: kelo.userData })
    fillLibrary(store, meetingCount, SEGMENTS)
    // Or the indexer would set to work in the middle of the measurement.
    store.rawDb().exec('UPDATE search_rows SET has_vector = 1')
    store.close()

    await kelo.launch()
    const load = await medianMs(async () => {
      await page.reload()
      await page.waitForFunction(
        (count) => document.querySelectorAll('.meeting-card').length === count,
        meetingCount,
      )
    }, 3)
    return { load, ...(await page.evaluate(timeOpening, meetingCount)) }
  } finally {
    await page.close()
    await kelo.killAll()
    fs.rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

const benchmark: Benchmark = async () => {
  buildIfStale()
  const backend = await startBackend()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const small = await measure(browser, backend.url, SMALL)
    const large = await measure(browser, backend.url, LARGE)
    const growth = (name: string, key: keyof typeof large) => ({
      name: `${name}, ${LARGE} meetings`,
      unit: 'ms' as const,
      value: large[key],
      baseline: { name: `${SMALL} meetings`, value: small[key] },
      expectedAtMost: LARGE / SMALL,
    })
    return [
      growth('Load the page on the library', 'load'),
      growth('Open the library: the first cards', 'first'),
      growth('Open the library: every card', 'all'),
    ]
  } finally {
    await browser.close()
    await backend.close()
  }
}

export default benchmark
