// The real application in Chromium, on a profile that is thrown away afterwards.

import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { buildIfStale } from '../../scripts/lib/build.ts'
import { findChromium } from '../../scripts/lib/systemTools.ts'
import { eraseDeleted } from '../../src/main/store/erasure/eraseDeleted.ts'
import { openMeetingStoreDb } from '../../src/main/store/meetingStoreDb.ts'
import { fakeMicrophoneArguments } from '../../test/e2e/support/fakeMicrophone.ts'
import { createInstallation, type Installation } from '../../test/e2e/support/kelo.ts'
import { type StandInBackend, startBackend } from '../../test/support/backend/backend.ts'
import { fillLibrary } from '../library.ts'

/** Only a hang should fail a benchmark. */
export const PATIENCE_MS = 300_000

interface LibrarySize {
  meetings: number
  segments?: number
  /** Among how many projects the meetings are divided. */
  projects?: number
  /** Otherwise every segment counts as embedded, so that the indexer disturbs no measurement. */
  awaitsIndexer?: boolean
}

export interface Application {
  page: Page
  kelo: Installation
  backend: StandInBackend
}

function seedLibrary(
  dbDir: string,
  { meetings, segments, projects, awaitsIndexer }: LibrarySize,
): void {
  const store = openMeetingStoreDb({ dbDir })
  fillLibrary(store, meetings, segments)
  if (projects)
    store.rawDb().exec(`UPDATE meetings SET project = 'Проект ' || (rowid % ${projects})`)
  if (!awaitsIndexer) store.rawDb().exec('UPDATE search_rows SET has_vector = 1')
  // A new library counts as one that was never cleaned.
  for (const _ of eraseDeleted(store.rawDb()));
  store.close()
}

/** Hands `work` an installation with such a library, not yet launched. */
export async function withApplication<T>(
  library: LibrarySize,
  work: (application: Application) => Promise<T>,
): Promise<T> {
  buildIfStale()
  const home = fs.realpathSync(fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-bench-')))
  const backend = await startBackend()
  const args = fakeMicrophoneArguments()
  const browser = await chromium.launch({ executablePath: findChromium(), args })
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  page.setDefaultTimeout(PATIENCE_MS)
  const kelo = createInstallation(home, page, backend.url)
  try {
    seedLibrary(kelo.userData, library)
    return await work({ page, kelo, backend })
  } finally {
    await browser.close()
    await kelo.killAll()
    await backend.close()
    fs.rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Resolves once the page has drawn what it has now. */
export async function painted(page: Page): Promise<void> {
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))))
}

/** What the page still holds after a garbage collection. */
export async function pageHeapMegabytes(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devTools.send('Runtime.getHeapUsage')
  await devTools.detach()
  return usedSize / 1e6
}

/**
 * Waits for an element to be there, or to be gone. A locator would hold on to the element and scan
 * the whole page for it, and both would be counted as the application's doing.
 */
export async function untilPage(page: Page, state: 'has' | 'lacks', selector: string) {
  await page.waitForFunction(
    (wanted) => (document.querySelector(wanted.selector) !== null) === wanted.isThere,
    { selector, isThere: state === 'has' },
  )
}

/** Presses the first such element, and waits for the picture. */
export async function press(page: Page, selector: string): Promise<void> {
  await untilPage(page, 'has', selector)
  await page.evaluate((wanted) => document.querySelector<HTMLElement>(wanted)?.click(), selector)
  await painted(page)
}

export const CONTROLS = {
  library: '[data-coach=calendar] + .sidebar-item',
  calendar: '[data-coach=calendar]',
  search: '[data-coach=search]',
  card: '.meeting-card-open',
  transcriptTab: '[data-coach=tab-transcript]',
}
